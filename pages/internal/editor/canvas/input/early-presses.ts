import { focusedElement, isTextField, targetOf } from '#common/utils/focus.ts';
import { isForInputMethod } from '#common/utils/input-method.ts';
import { areKeysKept } from '#common/utils/keep-typed-keys.ts';
import { isLetter, keyName } from '#common/utils/key-name.ts';
import { allOpened, areKeysAwaited, areKeysHeld, isByUser, leaveKeys, pressAsUser, wordsOfKeys } from '#common/utils/keys.ts';
import { doAllThatIsDue } from '#common/utils/next-frame.ts';
import { canPressAgain, holdBack, isPaste, lacksPaste, pressKey } from '#common/utils/press-key.ts';
import { takeTyped } from '#common/utils/typed-ahead.ts';
import { offerLostWords, restUntilPause } from '#common/widgets/lost-words.ts';
import type { EditorController } from '../EditorController.ts';
import type { Awaited } from '../edit/arriving.ts';
import { pasteFromSystem } from '../edit/copying.ts';

/** In milliseconds. What was pressed before such a pause is over: by then the window says that it loads. */
const pause = 1000;
/** The longest time for which presses are kept, in milliseconds: by then the user has seen that nothing comes of them. */
const longest = 3000;

const types = ['pointerdown', 'pointermove', 'pointerup', 'pointercancel', 'click', 'dblclick', 'keydown'] as const;

/**
 * What somebody presses on the canvas while the page is on its way, such as a tool's key and the place for it, takes effect as the page shows.
 * So does a key that is meant for what they have asked for, such as a copy, as that comes, and a press there that follows a key which waits.
 * Call it before the window follows any other key. What was typed before comes first. With `asksForWords` the page begins with a field for what
 * is typed, which waits for it as long as it takes.
 */
export function keepEarlyPresses(editor: EditorController, asksForWords = false): void {
  const kept: (PointerEvent | MouseEvent | KeyboardEvent)[] = takeTyped(
    (event) => !event.repeat && (isPlain(event) || isEdit(editor, event)),
  );
  let [isPressed, isWaiting, isGiving, isOwn] = [false, false, false, false];
  /** Whether what they are meant for comes. */
  let isThere: Promise<boolean> | undefined;

  const isMeant = (event: PointerEvent | MouseEvent | KeyboardEvent): boolean => {
    const isUnderWay = isGiving || kept.length > 0;
    if (event instanceof KeyboardEvent)
      return isForCanvas(editor, event, kept.at(-1)) && (isUnderWay || !(areKeysAwaited() || areKeysKept()));
    if (event.type === 'pointerdown') isPressed = event.button === 0 && isOnCanvas(editor, event);
    const isPart = isPressed || (/click/.test(event.type) && /up|click/.test(kept.at(-1)?.type ?? ''));
    if (/up|cancel/.test(event.type)) isPressed = false;
    return isPart;
  };
  const follow = (event: PointerEvent | MouseEvent | KeyboardEvent) => {
    const isKey = event instanceof KeyboardEvent;
    const awaited = isKey ? awaitedBy(editor, event) : null;
    // An input method has the keys first, and whole words are pressed anew.
    if (!(event.isTrusted || (awaited && isByUser(event) && !isOwn))) return;
    if (!(isGiving || kept.length > 0 || isPressed || awaited || isComing(editor) || areKeysBefore(editor))) return;
    // A press elsewhere gives up what was pressed before. So do Escape while the page loads, and Tab, after which a key is for something else.
    const isOther =
      event.type === 'pointerdown' ||
      (isKey && ((event.key === 'Escape' && isComing(editor)) || (event.key === 'Tab' && isThere !== undefined)));
    if (!isMeant(event)) return void (isOther && giveUp());
    event.stopImmediatePropagation();
    // What is held down while nothing shows of it counts once. The browser would tick a box or open a link now, and again when the press is repeated.
    const isHeldDown = isKey && event.repeat && !isInWords(event);
    if (isHeldDown || event.type === 'click') event.preventDefault();
    if (isHeldDown) return;
    if (isKey) holdBack(event, kept);
    isThere = awaited?.isThere ?? isThere;
    if (!isGiving && /down/.test(event.type) && isOver(event.timeStamp)) kept.length = 0;
    if (event.type === 'pointermove' && kept.at(-1)?.type === 'pointermove') kept.pop();
    kept.push(event);
    if (!isWaiting) void wait();
  };
  const takeKeys = () => kept.splice(0).filter((each) => each instanceof KeyboardEvent);
  const giveUp = () => {
    const keys = takeKeys();
    isPressed = false;
    if (isThere) void leaveKeys(keys);
  };
  const isOver = (now: number) => {
    const [first, last] = [kept[0], kept.at(-1)];
    // A user who has seen the page, or has asked for what comes to it, waits for that: nothing is over.
    if (isThere || editor.glimpse || editor.editManager.adding) return false;
    if (!first || !last) return false;
    // A field waits for these words, however long they take.
    if (first instanceof KeyboardEvent && (isSearch(first) || (asksForWords && !editor.hasShownPage))) return false;
    // A new window has nothing else that it could be meant for.
    if (!editor.hasShownPage && placesAnew(kept)) return false;
    return now - last.timeStamp > pause || now - first.timeStamp > longest;
  };
  const wait = async () => {
    isWaiting = true;
    while (kept.length > 0 && isComing(editor)) {
      await nextFrame();
      const [last, now] = [kept.at(-1), performance.now()];
      if (isPressed || !isComing(editor) || !isOver(now)) continue;
      // The rest of what somebody is still typing would be taken for commands.
      if (last instanceof KeyboardEvent && now - last.timeStamp <= pause) restUntilPause();
      kept.length = 0;
    }
    if (kept.length > 0) await give();
    isWaiting = false;
  };
  const give = async () => {
    isGiving = true;
    // One of those that wait may take up a tool, which the press is for.
    const isAfterKeys = areKeysHeld();
    // The editor hears of what is pressed once it has started, which on a busy machine is long after its page has come.
    do {
      await nextFrame();
      if ((await isThere) === false) giveUp();
      await allOpened();
    } while (areKeysHeld() || areKeysAwaited() || !(editor.hasStarted || editor.loadingProblem));
    // What was pressed before a question came is no answer to it.
    if (!(isAfterKeys || editor.isHandlingPointer) || document.querySelector(':modal')) giveUp();
    while (kept.length > 0 || isPressed) {
      // Letters would be commands where a key before them has deleted what they were composed for.
      if (isComposed(kept[0]) && !(editor.takesLetters || openField() || areKeysKept()))
        offerLostWords('What you were writing in is no longer here.', wordsOfKeys(takeKeys()));
      const next = kept.shift();
      doAllThatIsDue();
      // A new field takes the focus in a microtask.
      await Promise.resolve();
      isOwn = true;
      if (next) pressAsUser(() => (next instanceof KeyboardEvent ? pressKey(next) : pointAgain(next)));
      isOwn = false;
      // It was pressed before any script could hear what the browser pastes.
      if (next instanceof KeyboardEvent && lacksPaste(next)) await pasteFromSystem(editor, openField());
      isThere = editor.editManager.awaited?.isThere;
      await (next ? allOpened() : nextFrame());
      if ((await isThere) === false) giveUp();
    }
    isThere = undefined;
    isGiving = false;
  };
  const options = { capture: true, signal: editor.lifetime };
  for (const type of types) addEventListener(type, follow, options);
  if (kept.length > 0) void wait();
}

/** Whether the page is still loading for somebody who edits. Viewers turn pages with the keys, and wait for none. */
const isComing = ({ pageloaded, loadingProblem, projectObj, EDITOR, PLAYMODE, RENDER }: EditorController) =>
  !(pageloaded || loadingProblem || RENDER || (projectObj && (!EDITOR || PLAYMODE)));

/** What a key waits for that the user has asked for. A letter writes in some of that, and is a tool for the rest. */
function awaitedBy({ editManager }: EditorController, event: KeyboardEvent): Awaited | null {
  const { awaited } = editManager;
  return awaited?.takesLetters || !isLetter(event) ? awaited : null;
}

/** Whether keys wait for something that is being opened. A press on the canvas would overtake them. */
const areKeysBefore = ({ isHandlingPointer }: EditorController) => areKeysHeld() && isHandlingPointer;

function isOnCanvas({ canvas }: EditorController, event: Event): boolean {
  const target = targetOf(event);
  return target !== null && (canvas.holder.contains(target) || target.closest('.editor-message.is-late') !== null);
}

/** Whether a key is meant for the canvas. When it comes after the `last` press that waits, a field that has opened meanwhile does not count. */
function isForCanvas(editor: EditorController, event: KeyboardEvent, last?: Event): boolean {
  const isFollowing = last !== undefined;
  const focused = focusedElement();
  const isFree =
    !focused || focused.matches('body, #qzclipboard') || (isFollowing && (isTextField(focused) || editor.canvas.holder.contains(focused)));
  if (document.querySelector(':modal')) return false;
  // A button, or the row of the page that was clicked, leaves commands to the canvas.
  if (isEdit(editor, event)) return isFree || !isTextField(focused);
  if (event.key === 'Escape') return isFree && isFollowing && !isComing(editor);
  // Alone, a space moves the view.
  if (event.key === ' ' && !(last instanceof KeyboardEvent && isInWords(last))) return false;
  return isFree && (isPlain(event) || (!isFollowing && isComing(editor) && isSearch(event)));
}

/** Whether a tool's key comes first, and only places and words after it: that leaves alone whatever the page turns out to hold. */
const placesAnew = ([first, ...rest]: readonly Event[]): boolean =>
  isWritten(first) && rest.every((event) => !(event instanceof KeyboardEvent) || isWritten(event));

const isWritten = (event: Event | undefined): boolean => event instanceof KeyboardEvent && isPlain(event) && /^(.|Enter)$/u.test(event.key);

/** Whether an input method has written a letter, which comes from no key. */
const isComposed = (event: Event | undefined): boolean =>
  event instanceof KeyboardEvent && !event.isTrusted && isLetter(event) && event.code === '';

const isInWords = (event: KeyboardEvent): boolean => isWritten(event) || (isPlain(event) && event.key === 'Backspace');

const isPlain = (event: KeyboardEvent): boolean =>
  !(isForInputMethod(event) || event.ctrlKey || event.metaKey || event.altKey) && /^(.|Enter|Backspace|Delete|Arrow\w+)$/u.test(event.key);

/** Whether a key is a command for what lies on the page. Others, such as those that open a panel, wait for no page. */
function isEdit({ keys }: EditorController, event: KeyboardEvent): boolean {
  const { ctrlKey, metaKey, altKey } = event;
  const name = keyName(event);
  const isCommand = (ctrlKey || metaKey || altKey) && canPressAgain(event);
  return isCommand && (isPaste(event) || name in keys.editing || name in keys.selection);
}

/** Whether a key opens the field that the letters after it are for. */
const isSearch = (event: KeyboardEvent): boolean => keyName(event) === 'Ctrl+f';

function pointAgain(event: PointerEvent | MouseEvent): void {
  const target = document.elementFromPoint(event.clientX, event.clientY) ?? document.body;
  target.dispatchEvent(event instanceof PointerEvent ? new PointerEvent(event.type, event) : new MouseEvent(event.type, event));
}

/** The field that the keys before have opened, if there is one. */
function openField(): HTMLElement | undefined {
  const focused = focusedElement();
  return isTextField(focused) ? focused : undefined;
}

const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));
