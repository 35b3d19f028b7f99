import type { Fetched } from '../base/fetch-outside.ts';

/** The text of a fetched page, in the encoding that its type or its beginning names. */
export function fetchedText({ type, body }: Pick<Fetched, 'type' | 'body'>): string {
  const start = Buffer.from(body.subarray(0, 1024)).toString('latin1');
  const [, charset] = /(?:charset|encoding)=["']?([\w-]+)/i.exec(`${type} ${start}`) ?? [];
  try {
    return new TextDecoder(charset).decode(body);
  } catch {
    return new TextDecoder().decode(body);
  }
}
