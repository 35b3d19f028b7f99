/** Scripts and styles of one kind of page act by themselves, so they never come to another; those of the rooms below do not. */
const isShared = (/** @type {string} */ id) => !/\/pages\/(?!internal\/(common|subjects|stage)\/)/.test(id);

/** A file of the build with less source than this takes longer to ask for than to run in a page that has no use for it. */
const leastSource = 20_000;

/**
 * Names the file of the build for each module that some page needs at its start. Left alone, the bundler cuts a start into a
 * hundred files, one for each set of features that share a piece, and asking for them takes longer than running them.
 * Modules share a file when the same pages start with them and the same pages can come to use them. Where that would be a small
 * file, shared code joins that of a few more pages, so a page runs next to nothing that it has no use for.
 * @param {string[]} pages the paths of their HTML files, and of modules that have a script of their own
 * @param {string} next a module that runs after what pages share: all that only it needs lies in its file, and beside that what others may need too
 * @returns {(id: string, graph: import('vite').Rolldown.ChunkingContext) => string | undefined}
 */
export function startChunks(pages, next) {
  /** @type {Map<string, string> | undefined} */
  let names;
  return (id, graph) => {
    names ??= nameFiles(pages, graph, next);
    return names.get(id);
  };
}

/**
 * @param {string[]} pages
 * @param {import('vite').Rolldown.ChunkingContext} graph
 * @param {string} next
 */
function nameFiles(pages, graph, next) {
  const uses = pages.map((page) => ({ atOnce: usedBy(page, graph, false), ever: usedBy(page, graph, true) }));
  /** @type {Map<string, string>} a digit for each page: 2 starts with the module, 1 can come to use it */
  const patterns = new Map();
  /** @type {Map<string, number>} */
  const sizes = new Map();
  for (const id of new Set(uses.flatMap(({ atOnce }) => [...atOnce]))) {
    if (pages.includes(id)) continue;
    const pattern = uses.map(({ atOnce, ever }) => Number(atOnce.has(id)) + Number(ever.has(id))).join('');
    patterns.set(id, pattern);
    sizes.set(pattern, (sizes.get(pattern) ?? 0) + (graph.getModuleInfo(id)?.code?.length ?? 0));
  }
  const large = [...sizes].flatMap(([pattern, size]) => (size < leastSource ? [] : [pattern]));
  const names = new Map(
    [...patterns].map(([id, pattern]) => {
      const joined = isShared(id) ? leastAbove(pattern, large) : pattern;
      return [id, `start-${Number.parseInt(joined, 3).toString(36)}`];
    }),
  );
  const later = [...usedBy(next, graph, false)].filter((id) => !names.has(id));
  const others = uses.filter(({ ever }) => later.some((id) => id !== next && !ever.has(id)));
  // Else whoever comes to use one of them elsewhere would load them all.
  for (const id of later) names.set(id, others.some(({ ever }) => ever.has(id)) ? 'start-next-shared' : 'start-next');
  return names;
}

/**
 * The least use that covers the pattern and all large ones above it. What a module imports is used wherever the module is, and
 * stays so: no two files come to import each other.
 * @param {string} pattern
 * @param {string[]} large
 */
function leastAbove(pattern, large) {
  const above = large.filter((other) => [...pattern].every((use, page) => use <= other.charAt(page)));
  return [...pattern].map((_, page) => Math.min(2, ...above.map((other) => Number(other.charAt(page))))).join('');
}

/**
 * @param {string} page
 * @param {import('vite').Rolldown.ChunkingContext} graph
 * @param {boolean} isLaterToo
 */
export function usedBy(page, graph, isLaterToo) {
  const used = new Set([page]);
  for (const id of used) {
    const { importedIds = [], dynamicallyImportedIds = [] } = graph.getModuleInfo(id) ?? {};
    for (const next of isLaterToo ? [...importedIds, ...dynamicallyImportedIds] : importedIds) used.add(next);
  }
  return used;
}
