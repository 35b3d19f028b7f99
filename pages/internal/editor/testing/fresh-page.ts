import { cdp } from 'vitest/browser';
import { followKeys } from './follow-keys.ts';

// Test files follow each other in one browser profile: none may find what the last has kept, such as its recent colours, its theme or drafts.
localStorage.clear();
sessionStorage.clear();
for (const { name = '' } of await cookieStore.getAll()) await cookieStore.delete(name);
const folder = await navigator.storage.getDirectory();
for await (const name of folder.keys()) await folder.removeEntry(name, { recursive: true });
await new Promise((resolve) =>
  Object.assign(indexedDB.deleteDatabase('kept'), { onsuccess: resolve, onerror: resolve, onblocked: resolve }),
);

// The pointer still lies where the last file has pressed. Over what comes there it would show a hint, or send its place.
await cdp().send('Input.dispatchMouseEvent', { type: 'mouseMoved', x: -1, y: -1 });

followKeys();
