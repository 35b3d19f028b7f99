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
      '',
      'HKEY_CURRENT_USER\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\User Shell Folders',
      '    Personal    REG_EXPAND_SZ    %USERPROFILE%\\OneDrive\\My documents',
      '    {374DE290-123F-4565-9164-39C4925E467B}    REG_EXPAND_SZ    D:\\Downloads',
      '',
    ].join('\r\n'),
    env: { USERPROFILE: 'C:\\Users\\ada' },
    folders: ['D:\\Downloads', 'C:\\Users\\ada\\OneDrive\\My documents'],
  },
  { system: 'a Linux without a desktop', list: '', env: {}, folders: [undefined, undefined] },
])('on $system downloads and documents go where their user has them', ({ list, env, folders }) => {
  expect([readUserFolder('Downloads', list, env), readUserFolder('Documents', list, env)]).toEqual(folders);
});
