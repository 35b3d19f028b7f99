import { startKeys } from '#common/utils/keys.ts';

let lifetime = new AbortController();

/** As in each window, a key waits for what the press before it opens. Call it again after what is to hear of keys before that. */
export function followKeys(): void {
  lifetime.abort();
  lifetime = new AbortController();
  startKeys(lifetime.signal);
}
