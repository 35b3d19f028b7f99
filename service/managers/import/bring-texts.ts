import { setImmediate as letOthersIn } from 'node:timers/promises';
import { folderMark, libraryAddress } from '#contract/picture-addresses.ts';
import type { ImportedProject } from '#contract/project-import.ts';
import type { AtelionRecord } from '#contract/records/AtelionRecord.ts';
import { largestPage } from '#contract/records/PageRecord.ts';
import type { Caller } from '../../base/Caller.ts';
import { publicAddress } from '../../base/origins.ts';
import { Refusal } from '../../Refusal.ts';
import { projectFolder, type ReceivedFile } from '../../store/Files.ts';
import { longestPlain, type PackedText } from '../../store/Pages.ts';
import type { StoredArtifact } from '../artifacts/Artifacts.ts';
import { findArtifacts } from '../packs/assets.ts';
import { packedToKeep, unpacked } from '../projects/with-text.ts';

type Text = { readonly data: string; readonly compressedData?: string | undefined };

/** Of a very long page `packed` takes the place of `data`. */
export interface BroughtPage {
  readonly eid: string;
  readonly name: string;
  readonly data: string;
  readonly packed?: PackedText;
}

export type BroughtTexts = Awaited<ReturnType<typeof bringTexts>>;

/** The texts of a project as they are stored, and the applications that they name. One at a time is unpacked: together they may fill the memory. */
export async function bringTexts(
  { service, user }: Caller,
  id: string,
  space: AtelionRecord | undefined,
  { pages, trash, revisions, symbols = [] }: ImportedProject,
  received: readonly ReceivedFile[],
) {
  const folder = projectFolder({ id, company: space?.clientid ?? user.company });
  const bringHome = picturesIn(`${service.url}files/${folder}`, received);
  const artifacts: StoredArtifact[] = [];
  const seen = { values: 0 };
  let size = 0;
  const bring = async <Given extends Text, Stored>(texts: readonly Given[], toStore: (text: Given) => Stored | Promise<Stored>) => {
    const stored: Stored[] = [];
    for (const text of texts) {
      const whole = await unpacked(text);
      size += Buffer.byteLength(whole.data);
      if (publicAddress && size > largestPage) throw new Refusal('This project is too large for the service.');
      artifacts.push(...findArtifacts(service, whole.data, seen));
      stored.push(await toStore(whole));
      await letOthersIn();
    }
    return stored;
  };
  const pageOf = async ({ eid, name, data: text }: ImportedProject['pages'][number]): Promise<BroughtPage> => {
    const data = bringHome(text);
    const size = Buffer.byteLength(data);
    return size > longestPlain ? { eid, name, data: '', packed: { ...(await packedToKeep(data)), size } } : { eid, name, data };
  };
  return {
    trash: await bring(trash, pageOf),
    pages: await bring(pages, pageOf),
    symbols: await bring(symbols, (symbol) => ({ ...symbol, data: bringHome(symbol.data) })),
    revisions: await bring(revisions, async (revision) => ({ ...revision, ...(await packedToKeep(revision.data)) })),
    artifacts,
  };
}

/** No project shows more pictures by their addresses: those are longer than what stands for them, and a text of nothing else would grow eightfold. */
const mostAddresses = 100_000;

/** Custom HTML names its pictures by their addresses: those that came with the file lie in the new project. */
function picturesIn(folder: string, received: readonly ReceivedFile[]): (data: string) => string {
  const names = new Set(received.map(({ name }) => name));
  let count = 0;
  const counted = (address: string) => {
    if (++count > mostAddresses) throw new Refusal('This project names too many pictures.');
    return address;
  };
  return (data) =>
    data
      .replaceAll(folderMark, () => counted(folder))
      .replace(libraryAddress, (address, path) => counted(names.has(path) ? `${folder}/${path}` : address));
}
