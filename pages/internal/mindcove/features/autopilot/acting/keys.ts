/*
 * Turns a written shortcut into the values that keyboard events carry. The last part is the key
 * and those before it are modifiers; a named key is looked up in a table, and any other gets its
 * codes from its own character.
 */
import { IsMacPlatform } from '#common/utils/platform.ts';

/** A key with what is held beside it, as events tell of them. */
export interface Combination {
  readonly key: string;
  /** The `keyCode` of the key. */
  readonly code: number;
  readonly mods: Modifiers;
  readonly printable: boolean;
  /** The `code` of the key, which names its place on the keyboard. */
  readonly codeName: string;
}

export interface Modifiers {
  readonly ctrl?: boolean;
  readonly meta?: boolean;
  readonly shift?: boolean;
  readonly alt?: boolean;
}

const KEYS: Readonly<Record<string, readonly [key: string, code: number]>> = {
  enter: ['Enter', 13],
  return: ['Enter', 13],
  space: [' ', 32],
  tab: ['Tab', 9],
  escape: ['Escape', 27],
  esc: ['Escape', 27],
  backspace: ['Backspace', 8],
  delete: ['Delete', 46],
  del: ['Delete', 46],
  home: ['Home', 36],
  end: ['End', 35],
  pageup: ['PageUp', 33],
  pagedown: ['PageDown', 34],
  arrowleft: ['ArrowLeft', 37],
  left: ['ArrowLeft', 37],
  arrowup: ['ArrowUp', 38],
  up: ['ArrowUp', 38],
  arrowright: ['ArrowRight', 39],
  right: ['ArrowRight', 39],
  arrowdown: ['ArrowDown', 40],
  down: ['ArrowDown', 40],
  ...Object.fromEntries(Array.from({ length: 12 }, (_, index) => [`f${index + 1}`, [`F${index + 1}`, 112 + index]])),
};

const modifiers: Readonly<Record<string, keyof Modifiers>> = {
  ctrl: 'ctrl',
  control: 'ctrl',
  cmd: 'meta',
  meta: 'meta',
  command: 'meta',
  shift: 'shift',
  alt: 'alt',
  option: 'alt',
};

/** Reads "Mod+Shift+Z", where Mod is the key for commands of this machine. */
export function parseCombo(combo: string, isMac = IsMacPlatform()): Combination {
  const parts = combo
    .split('+')
    .map((part) => part.trim())
    .filter(Boolean);
  // Taking the key off leaves just the modifiers in `parts`. An empty text gives an empty name,
  // which ends as key '' with code 0.
  const name = parts.pop() ?? '';
  const held = parts.map((part) => {
    const word = part.toLowerCase();
    // A word that is no modifier becomes undefined here and is dropped when `mods` is built.
    return ['mod', 'cmdorctrl'].includes(word) ? (isMac ? 'meta' : 'ctrl') : modifiers[word];
  });
  const mods: Modifiers = Object.fromEntries(held.flatMap((modifier) => (modifier ? [[modifier, true]] : [])));
  const known = KEYS[name.toLowerCase()];
  // Space is the one named key that also writes a character.
  if (known) return { key: known[0], code: known[1], mods, printable: known[0] === ' ', codeName: '' };
  const upper = name.toUpperCase();
  const codeName = /[A-Z]/.test(upper) ? `Key${upper}` : /\d/.test(upper) ? `Digit${upper}` : '';
  // On a Mac "Mod+Shift+Z" gives key "Z", code 90, meta and shift, and `KeyZ`. Without Shift the
  // key is "z", however it was written, while the code stays 90.
  return { key: mods.shift ? upper : name.toLowerCase(), code: upper.charCodeAt(0) || 0, mods, printable: name.length === 1, codeName };
}
