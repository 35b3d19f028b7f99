/** In milliseconds. Nobody reads a question and answers it so soon after a letter. */
const pause = 400;

/** A key that writes. While an input method composes, each key is called `Process`. */
const letter = /^(\S|Process)$/u;

let lastLetter = Number.NEGATIVE_INFINITY;
let isWithin = false;

const note = ({ key, ctrlKey, metaKey, altKey, timeStamp }: KeyboardEvent) => {
  isWithin = /^( |Enter|Backspace)$/.test(key) && timeStamp - lastLetter < pause;
  const goesOn = (letter.test(key) && !(ctrlKey || metaKey || altKey)) || (isWithin && key !== 'Enter');
  if (key !== 'Shift') lastLetter = goesOn ? timeStamp : Number.NEGATIVE_INFINITY;
};
addEventListener('keydown', note, { capture: true });

/**
 * Whether the key that is being pressed, a space or Enter, ends a word. Then it is not meant for a button that has just taken the focus.
 */
export const isWithinWords = (): boolean => isWithin;

/** Whether the user is writing, and only thinks for a moment: whoever can wait with a question does. */
export const isWriting = (): boolean => performance.now() - lastLetter < 2000;
