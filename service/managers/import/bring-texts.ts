/*
 * Prepares the texts of an imported project for storing: it points their picture addresses to the
 * new folder and collects the applications that they name. `bring` takes each list one text at a
 * time and gives `withText` two ways, one for plain text and one for packed text, which is worked
 * on through `Beside`. Both add to the same size, the same counts in `seen` and the same list of
 * artifacts, so limits hold for the project as a whole and not for each text.
 */
import { setImmediate as letOthersIn } from 'node:timers/promises';
import type { ImportedProject } from '#contract/project-import.ts';
import type { AtelionRecord } from '#contract/records/AtelionRecord.ts';
import { largestPage } from '#contract/records/PageRecord.ts';
import { Beside } from '../../base/Beside.ts';
import type { Caller } from '../../base/Caller.ts';
import { publicAddress } from '../../base/origins.ts';
import { Refusal } from '../../Refusal.ts';
import { projectFolder, type ReceivedFile } from '../../store/Files.ts';
import type { PackedText } from '../../store/Pages.ts';
import { Artifacts, type StoredArtifact } from '../artifacts/Artifacts.ts';
import { artifactsNamedIn } from '../packs/names-in.ts';
import { tellOfMemory } from '../projects/pages.ts';
import { packedToKeep, withText } from '../projects/with-text.ts';
import { bringHome, type Home, type Seen } from './bring-home.ts';

type Text = { readonly data: string; readonly compressedData?: string | undefined };

/** Of a very long text `packed` takes the place of `data`. */
type Brought<Given> = Omit<Given, 'data' | 'compressedData'> & { readonly data: string; readonly packed?: PackedText };

export type BroughtPage = Brought<ImportedProject['pages'][number]>;

export type BroughtTexts = Awaited<ReturnType<typeof bringTexts>>;

/** The texts of a project as they are stored, and the applications that they name. One at a time is unpacked: together they may fill the memory. */
export async function bringTexts(
  caller: Caller,
  id: string,
  space: AtelionRecord | undefined,
  { pages, trash, revisions, symbols = [] }: ImportedProject,
  received: readonly ReceivedFile[],
) {
  const { service, user } = caller;
  // In a space the folder belongs to the client of that space, otherwise to the company of the
  // user.
  const folder = `${service.url}files/${projectFolder({ id, company: space?.clientid ?? user.company })}`;
  const home: Home = { folder, names: new Set(received.map(({ name }) => name)) };
  const artifacts: StoredArtifact[] = [];
  // `bringPlain` counts up in this object, while `bringPacked` puts the returned one in its place.
  // Texts brought side by side could therefore lose counts.
  let seen: Seen = { addresses: 0, values: 0 };
  let size = 0;
  // Adds up unpacked sizes over all lists. The limit applies only where `publicAddress` is set.
  const count = (bytes: number) => {
    size += bytes;
    if (publicAddress && size > largestPage) throw new Refusal('This project is too large for the service.');
  };
  // Without a `home` the addresses in a text stay as they are, but the applications it names are
  // still collected. The result keeps the order of the texts.
  const bring = async <Given extends Text, Stored>(
    texts: readonly Given[],
    home: Home | undefined,
    toStore: (text: Brought<Given>) => Stored | Promise<Stored>,
  ) => {
    const stored: Stored[] = [];
    for (const { data, compressedData, ...given } of texts) {
      const bringPlain = (text: string) => {
        count(Buffer.byteLength(text));
        artifacts.push(...service.use(Artifacts).allNamed(artifactsNamedIn(text, seen)));
        return toStore({ ...given, data: home ? bringHome(text, home, seen) : text });
      };
      const bringPacked = async (text: string) => {
        const brought = await service.use(Beside).run('bringPackedHome', { text, home, seen }).catch(tellOfMemory);
        count(brought.packed.size);
        seen = brought.seen;
        artifacts.push(...service.use(Artifacts).allNamed(brought.artifacts));
        // The empty `data` only fills the field: whoever stores this has to look at `packed`
        // first.
        return toStore({ ...given, data: '', packed: brought.packed });
      };
      stored.push(await withText(caller, { data, compressedData }, bringPlain, bringPacked));
      // Gives other waiting work its turn between two texts, since a large project would otherwise
      // hold up the event loop.
      await letOthersIn();
    }
    return stored;
  };
  const asItIs = <Same>(text: Same) => text;
  // Each `await` ends before the next list begins, so only one text is worked on at a time.
  // `artifacts` is complete once the last list is done.
  return {
    trash: await bring(trash, home, asItIs),
    pages: await bring(pages, home, asItIs),
    symbols: await bring(symbols, home, asItIs),
    revisions: await bring(revisions, undefined, async ({ data, packed, ...revision }) => ({
      ...revision,
      ...(packed ? { data, compressedData: packed.compressedData } : await packedToKeep(data)),
    })),
    artifacts,
  };
}
