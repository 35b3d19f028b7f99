/** The position of a code file in the tree: among siblings the last of a list comes first. */
export interface CodeEntry {
  readonly id: string;
  /** The file that it lies under; empty at the top. */
  readonly parentid: string;
  readonly name: string;
}

type Named = Pick<CodeEntry, 'id' | 'name'>;

/**
 * The entries of all files that there are, each once. The stored ones order and nest them, and decide nothing else: files that they do not
 * know are the newest, and what lay under a file that is gone, or in itself, comes to the top.
 */
export function codeEntriesOf(files: readonly Named[], stored: readonly CodeEntry[]): CodeEntry[] {
  const names = new Map(files.map(({ id, name }) => [id, name]));
  const known = new Map(stored.filter(({ id }) => names.has(id)).map((entry) => [entry.id, entry]));
  const parents = new Map([...known.values()].map(({ id, parentid }) => [id, known.has(parentid) ? parentid : '']));
  for (const id of parents.keys()) {
    const seen = new Set([id]);
    for (let above = parents.get(id); above; above = parents.get(above)) {
      if (!seen.has(above)) seen.add(above);
      else {
        parents.set(id, '');
        break;
      }
    }
  }
  // The service lists the newest first.
  const others = files.filter(({ id }) => !known.has(id)).toReversed();
  const all = [...known.keys(), ...others.map(({ id }) => id)];
  return inOrder(all.map((id) => ({ id, parentid: parents.get(id) ?? '', name: names.get(id) ?? '' })));
}

/** What lies under a file comes before it: other programs find it only there. */
const inOrder = (entries: readonly CodeEntry[], above = ''): CodeEntry[] =>
  entries.flatMap((entry) => (entry.parentid === above ? [...inOrder(entries, entry.id), entry] : []));

/** Puts a file under another one, or at the top, where it then stands above `below`, or else last. */
export function moveEntry(entries: readonly CodeEntry[], id: string, parentid: string, below?: string): CodeEntry[] {
  const moved = entries.find((entry) => entry.id === id);
  if (!moved || isUnder(entries, parentid, id)) return [...entries];
  const left = entries.filter((entry) => entry !== moved);
  const at = left.findIndex((entry) => entry.id === below);
  left.splice(at < 0 ? 0 : at + 1, 0, { ...moved, parentid });
  return inOrder(left);
}

function isUnder(entries: readonly CodeEntry[], id: string, above: string): boolean {
  for (let next = id; next; next = entries.find((entry) => entry.id === next)?.parentid ?? '') if (next === above) return true;
  return false;
}
