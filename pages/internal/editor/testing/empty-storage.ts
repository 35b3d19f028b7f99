// Test files follow each other in one browser profile: none may find what the last has kept, such as its recent colours or drafts.
export {};

localStorage.clear();
sessionStorage.clear();
const folder = await navigator.storage.getDirectory();
for await (const name of folder.keys()) await folder.removeEntry(name, { recursive: true });
await new Promise((resolve) =>
  Object.assign(indexedDB.deleteDatabase('kept'), { onsuccess: resolve, onerror: resolve, onblocked: resolve }),
);
