/**
 * Names the file of the build for each module that some page needs at its start. Left alone, the bundler cuts a start into a
 * hundred files, one for each set of features that share a piece, and asking for them takes longer than running them.
 * Modules share a file when the same pages start with them and the same pages can come to use them, so no page runs another's code.
 * @param {string[]} pages the paths of their HTML files
 * @returns {(id: string, graph: import('vite').Rolldown.ChunkingContext) => string | undefined}
 */
export function startChunks(pages) {
  /** @type {{ atOnce: Set<string>, ever: Set<string> }[] | undefined} */
  let uses;
  return (id, graph) => {
    uses ??= pages.map((page) => ({
      atOnce: usedBy(page, graph, false),
      ever: usedBy(page, graph, true),
    }));
    const pattern = uses.map(({ atOnce, ever }) => Number(atOnce.has(id)) + Number(ever.has(id))).join('');
    return pattern.includes('2') && !pages.includes(id) ? `start-${Number.parseInt(pattern, 3).toString(36)}` : undefined;
  };
}

/**
 * @param {string} page
 * @param {import('vite').Rolldown.ChunkingContext} graph
 * @param {boolean} isLaterToo
 */
function usedBy(page, graph, isLaterToo) {
  const used = new Set([page]);
  for (const id of used) {
    const { importedIds = [], dynamicallyImportedIds = [] } = graph.getModuleInfo(id) ?? {};
    for (const next of isLaterToo ? [...importedIds, ...dynamicallyImportedIds] : importedIds) used.add(next);
  }
  return used;
}
