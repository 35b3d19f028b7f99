import { promisify } from 'node:util';
import { gzip } from 'node:zlib';
import { folderMark, libraryAddress } from '#contract/picture-addresses.ts';
import { Refusal } from '../../Refusal.ts';
import type { PackedText } from '../../store/Pages.ts';
import { unpackedNow } from '../../store/searched.ts';
import type { ArtifactName } from '../artifacts/Artifacts.ts';
import { artifactsNamedIn } from '../packs/names-in.ts';

/** No project shows more pictures by their addresses: those are longer than what stands for them, and a text of nothing else would grow eightfold. */
const mostAddresses = 100_000;

/** Where the pictures of a project file lie from now on. */
export interface Home {
  readonly folder: string;
  readonly names: ReadonlySet<string>;
}

/** What has been met in all texts of an import so far. */
export interface Seen {
  addresses: number;
  values: number;
}

/** Custom HTML names its pictures by their addresses: those that came with the file lie in the new project. */
export function bringHome(data: string, { folder, names }: Home, seen: Seen): string {
  const counted = (address: string) => {
    if (++seen.addresses > mostAddresses) throw new Refusal('This project names too many pictures.');
    return address;
  };
  return data
    .replaceAll(folderMark, () => counted(folder))
    .replace(libraryAddress, (address, path) => counted(names.has(path) ? `${folder}/${path}` : address));
}

interface PackedBrought {
  readonly text: string;
  /** Nothing for a text that stays as it is. */
  readonly home: Home | undefined;
  readonly seen: Seen;
}

/** The same for a very long text, with the applications that it names. */
export async function bringPackedHome({
  text,
  home,
  seen,
}: PackedBrought): Promise<{ packed: PackedText; artifacts: ArtifactName[]; seen: Seen }> {
  // What is looked for is ASCII, and with one byte for each letter the text takes half as much.
  const data = bytesIn(text).toString('latin1');
  const artifacts = artifactsNamedIn(data, seen);
  const brought = home ? bringHome(data, home, seen) : data;
  if (brought === data) return { packed: { compressedData: text, size: data.length }, artifacts, seen };
  const packed = await promisify(gzip)(Buffer.from(brought, 'latin1'), { level: 1 });
  return { packed: { compressedData: packed.toString('base64'), size: brought.length }, artifacts, seen };
}

function bytesIn(text: string): Buffer {
  try {
    return unpackedNow(text);
  } catch (error) {
    const isTooLarge = (error as NodeJS.ErrnoException).code === 'ERR_BUFFER_TOO_LARGE';
    throw new Refusal(isTooLarge ? 'This page is too large for the service.' : 'This page is damaged.');
  }
}
