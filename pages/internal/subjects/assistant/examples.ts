export interface Example {
  readonly label: string;
  readonly prompt: string;
}

/** The prompts for one type of content. */
export interface PromptFile {
  /** Begins the prompt, and leaves the rest to the user. */
  readonly inputPrefix: string;
  /** What leads to the finished prompts. */
  readonly buttonLabel: string;
  readonly prompts: readonly Example[];
}

const cache = new Map<string, Promise<PromptFile | undefined>>();

/** The finished prompts of a type. Each file is fetched once; one that is missing is empty. */
export const QZ_AIExamples = {
  load: async (id: string): Promise<readonly Example[]> => (id && (await QZ_AIExamples.open(id))?.prompts) || [],

  open(id: string): Promise<PromptFile | undefined> {
    const known = cache.get(id) ?? fetchFile(id);
    cache.set(id, known);
    return known;
  },
};

async function fetchFile(id: string): Promise<PromptFile | undefined> {
  try {
    const response = await fetch(`images/mindcove/prompts/${id}.json`);
    if (response.ok) return { inputPrefix: '', buttonLabel: 'Prompts', prompts: [], ...(await response.json()) };
  } catch {
    // What can be picked is only missing then.
  }
  console.warn(`No prompts file found for category: ${id}`);
  return undefined;
}
