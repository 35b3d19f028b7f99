import { registerIconLibrary } from '@awesome.me/webawesome/dist/components/icon/library.js';
import icons from '../icons.json';

// A file that uses a Web Awesome element imports this one: the element then shows our icons and loads none from the network.

/** The names that Web Awesome's own elements ask for, where ours differ. */
const ownNames: Record<string, string> = {
  'circle-xmark': 'circle-x',
  'eye-slash': 'eye-off',
  ellipsis: 'dots',
  eyedropper: 'color-picker',
  image: 'photo',
  xmark: 'x',
};

const shapes = new Map(Object.entries(icons));

function fileOf(name: string): string {
  const path = shapes.get(ownNames[name] ?? name) ?? '';
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="1.6" stroke-linecap="round" stroke-linejoin="round"><path d="${path}"/></svg>`;
  return `data:image/svg+xml,${encodeURIComponent(svg)}`;
}

for (const library of ['default', 'system']) registerIconLibrary(library, { resolver: fileOf });
