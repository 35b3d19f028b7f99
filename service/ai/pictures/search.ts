import { Refusal } from '../../Refusal.ts';

/** The words in a question that let its answer draw on the web. */
export const webSearchToken = '(search the web)';

/** What the best pages say about these words, from the search server of the settings. */
export async function searchWeb(words: string, signal: AbortSignal): Promise<string> {
  const { QZ_AI_SEARCH: address } = process.env;
  if (!address) throw new Refusal("No web search is set up. The guide's settings say how.");
  const url = new URL(`${address.replace(/\/+$/, '')}/search`);
  url.search = new URLSearchParams({ q: words.slice(0, 400), format: 'json' }).toString();
  const response = await fetch(url, { signal: AbortSignal.any([signal, AbortSignal.timeout(15_000)]) }).catch((error) => {
    if (signal.aborted) throw error;
  });
  const { results = [] } = response?.ok ? ((await response.json()) as { results?: Partial<Found>[] }) : {};
  if (results.length === 0) throw new Refusal(response?.ok ? 'The web search found nothing.' : 'The web search does not answer.');
  return results
    .slice(0, 5)
    .map(({ title = '', url = '', content = '' }) => `${title} (${url})\n${content}`)
    .join('\n\n');
}

interface Found {
  readonly title: string;
  readonly url: string;
  readonly content: string;
}
