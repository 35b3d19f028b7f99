import { stringify, twind, virtual } from '@twind/core';
import presetTailwind from '@twind/preset-tailwind';

/** The rules of the utility classes that are used in an element, and the framework's reset. */
export function rulesFor(root: Element): string {
  // A page is light whatever the window's theme: dark variants apply only under the class "dark".
  const translate = twind({ presets: [presetTailwind()], darkMode: 'class', hash: false }, virtual());
  for (const name of new Set([...root.querySelectorAll('[class]')].flatMap(({ classList }) => [...classList]))) translate(name);
  return stringify(translate.target);
}
