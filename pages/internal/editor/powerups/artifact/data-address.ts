import { dataAddress } from '#common/media/data-file.ts';
import { pictureAddress } from '#common/media/picture-address.ts';
import { isRecord } from '#contract/plain-data.ts';

/** An application of the library reaches no project. What it is told holds the pictures themselves, each with its id. */
export async function withContents<Value>(told: Value): Promise<Value> {
  const contents = new Map<string, string>();
  exchange(told, (address) => {
    if (address.startsWith('qzlib:')) contents.set(address, address);
    return address;
  });
  const read = async (reference: string) => contents.set(reference, await contentOf(reference.slice(6)));
  // One that is gone shows as missing; all else is told.
  await Promise.all(Array.from(contents.keys(), (reference) => read(reference).catch(console.warn)));
  return exchange(told, (address) => contents.get(address) ?? address);
}

/** What an application of the library says, with the ids of its pictures in place of their contents. */
export const withReferences = <Value>(said: Value): Value =>
  exchange(said, (address) => {
    const [, id] = /^data:[^,]{0,100};qzlib=([^;,]+);base64,/.exec(address) ?? [];
    return id ? `qzlib:${decodeURIComponent(id)}` : address;
  });

async function contentOf(id: string): Promise<string> {
  const reply = await fetch(pictureAddress(id), { credentials: 'include' });
  if (!reply.ok) throw new Error('This picture is not there any more.');
  return (await dataAddress(await reply.blob())).replace(';base64,', `;qzlib=${encodeURIComponent(id)};base64,`);
}

/** Wherever a picture is named, however deep. */
function exchange<Value>(value: Value, change: (address: string) => string): Value {
  if (Array.isArray(value)) return value.map((each) => exchange(each, change)) as Value;
  if (!isRecord(value)) return value;
  const fields = Object.entries(value).map(([name, each]) => {
    const isPicture = typeof each === 'string' && (name === 'image' || name === 'url');
    return [name, isPicture ? change(each) : exchange(each, change)];
  });
  return Object.fromEntries(fields) as Value;
}
