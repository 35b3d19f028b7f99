import { registerIconLibrary } from '@awesome.me/webawesome/dist/components/icon/library.js';
import { iconFile } from '../icons.ts';

// Every widget that uses a Web Awesome element imports this file: its icons are then ours, and none comes from the network.

/** The names that Web Awesome's own elements ask for, where ours differ. */
const ownNames: Record<string, string> = {
  'circle-xmark': 'circle-x',
  'eye-slash': 'eye-off',
  ellipsis: 'dots',
  eyedropper: 'color-picker',
  image: 'photo',
  xmark: 'x',
};

for (const library of ['default', 'system']) {
  registerIconLibrary(library, {
    resolver: (name) => `data:image/svg+xml,${encodeURIComponent(iconFile(ownNames[name] ?? name) ?? '')}`,
    mutator: (svg) => svg.setAttribute('stroke-width', '1.6'),
  });
}
