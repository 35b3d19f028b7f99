/**
 * The name of a pressed key as key tables have it: "Ctrl+Shift+g". Shift counts for letters and named keys, which are the same without it.
 */
export function keyName(event: KeyboardEvent): string {
  const { ctrlKey, metaKey, altKey, shiftKey } = event;
  const sign = signOf(event);
  const hasShift = shiftKey && /^([a-z]|..+)$/.test(sign);
  return `${ctrlKey || metaKey ? 'Ctrl+' : ''}${altKey ? 'Alt+' : ''}${hasShift ? 'Shift+' : ''}${sign}`;
}

/** The sign that is printed on a key, in lower case. Its position counts only where that is nothing that a shortcut could name. */
export function signOf({ key, code, ctrlKey, metaKey }: KeyboardEvent): string {
  if (key.length > 1 && key !== 'Dead') return key;
  const [, letter, digit] = /^(?:Key(.)|Digit(.))$/.exec(code) ?? [];
  // Another script, or what a Mac makes of a letter with Option.
  if (letter && !/^[ -~]$/.test(key)) return letter.toLowerCase();
  // A French keyboard has its digits only with Shift.
  if (digit && (ctrlKey || metaKey) && !'+-='.includes(key)) return digit;
  return key.toLowerCase();
}

/** A key that writes, as no shortcut does. */
export const isLetter = (event: KeyboardEvent): boolean =>
  /^\S$/u.test(event.key) && (event.getModifierState('AltGraph') || (!event.ctrlKey && !event.metaKey && !event.altKey));
