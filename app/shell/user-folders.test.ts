/*
 * Gives `readUserFolder` whole lists as text, with an environment to match, so the formats of both
 * systems are tested on any machine. The Windows list has one value in bytes, broken over two
 * lines, and one in quotes with doubled backslashes.
 */
import { expect, test } from 'vitest';
import { readUserFolder } from './user-folders.ts';

test.each([
  {
    system: 'Linux',
    list: '# Made by the desktop\nXDG_DESKTOP_DIR="$HOME/Bureau"\nXDG_DOWNLOAD_DIR="$HOME/Téléchargements"\nXDG_DOCUMENTS_DIR="/data/Ada"\n',
    env: { HOME: '/home/ada' },
    folders: ['/home/ada/Téléchargements', '/data/Ada'],
  },
  {
    system: 'Windows',
    list: [
      '\uFEFFWindows Registry Editor Version 5.00',
      '',
      '[HKEY_CURRENT_USER\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\User Shell Folders]',
      '"Personal"=hex(2):25,00,55,00,53,00,45,00,52,00,50,00,52,00,4f,00,46,00,49,00,4c,\\',
      '  00,45,00,25,00,5c,00,4d,00,fc,00,6c,00,6c,00,65,00,72,00,00,00',
      '"{374DE290-123F-4565-9164-39C4925E467B}"="D:\\\\Łódź"',
      '',
    ].join('\r\n'),
    env: { USERPROFILE: 'C:\\Users\\ada' },
    folders: ['D:\\Łódź', 'C:\\Users\\ada\\Müller'],
  },
  { system: 'a Linux without a desktop', list: '', env: {}, folders: [undefined, undefined] },
])('on $system downloads and documents go where their user has them', ({ list, env, folders }) => {
  // Downloads come first in `folders`, whatever the order in the list. Undefined is what makes
  // `findUserFolder` fall back to a folder below the home folder.
  expect([readUserFolder('Downloads', list, env), readUserFolder('Documents', list, env)]).toEqual(folders);
});
