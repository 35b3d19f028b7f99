import { readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';

/** The path of a file in an installed package. Large files are read from there when they are asked for, and never built in. */
export const packageFile = (name: string): string => createRequire(import.meta.url).resolve(name);

export const readJSONFile = async <Value>(path: string): Promise<Value> => JSON.parse(await readFile(path, 'utf8'));

/** Does the work once for each key; what has failed is tried again. */
export function once<Value>(work: (key: string) => Promise<Value>): (key: string) => Promise<Value> {
  const known = new Map<string, Promise<Value>>();
  return (key) => {
    const begun = known.get(key);
    if (begun) return begun;
    const answer = work(key);
    known.set(key, answer);
    answer.catch(() => known.delete(key));
    return answer;
  };
}
