export interface Example {
  readonly label: string;
  readonly prompt: string;
}

const cache = new Map<string, Promise<readonly Example[]>>();

/** The finished prompts of a type. Each list is fetched once; one that is missing is empty. */
export const QZ_AIExamples = {
  load(id: string): Promise<readonly Example[]> {
    if (!id) return Promise.resolve([]);
    const known = cache.get(id) ?? fetchList(id);
    cache.set(id, known);
    return known;
  },
};

async function fetchList(id: string): Promise<readonly Example[]> {
  try {
    const response = await fetch(`images/mindcove/prompts/${id}.json`);
    return response.ok ? ((await response.json()).prompts ?? []) : [];
  } catch {
    return [];
  }
}
