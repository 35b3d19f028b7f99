import { fetchFile, pictureAddress } from '#common/media/picture-address.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { Unanswered } from '#common/remote.ts';
import { recordingFileOf } from '#contract/records/PinEntry.ts';
import { MediaPin } from '../../components/pins/MediaPin.ts';
import { writeCopy } from '../../model/saved/copy-document.ts';
import type { EditorController } from '../EditorController.ts';
import { recordedComments } from './copied-files.ts';
import { takeFromService } from './stored-components.ts';

// Of a comment that was cut the service keeps the recording for a while only, so what a paste could not bring comes without being asked for.

const [firstPause, longestPause] = [5000, 300_000];

/** The comments whose recordings are still to come. */
const awaited = new Set<string>();

const isConnected = (): boolean => QZ_UserSession.isSignedIn() && !qz_main.OFFLINE;

/** Fetches the recordings of a copy as soon as the service can be asked. */
export async function bringLater(editor: EditorController, copy: string): Promise<void> {
  const comments = recordedComments(copy).filter((id) => !awaited.has(id));
  if (comments.length === 0) return;
  for (const id of comments) awaited.add(id);
  // What the service refuses it refuses again.
  const isOver = () =>
    takeFromService(editor, copy).then(
      () => true,
      (error) => !(error instanceof Unanswered || error instanceof TypeError),
    );
  for (let pause = firstPause; !editor.lifetime.aborted; pause = Math.min(2 * pause, longestPause)) {
    if (isConnected() && (await isOver())) break;
    await new Promise((resolve) => setTimeout(resolve, pause));
  }
  for (const id of comments) awaited.delete(id);
}

/** Where this window has looked for recordings: they are there, or `bringLater` has seen to them. */
const lookedAt = new Set<string>();

/** The same for what the open page of a project file lacks, whenever that was pasted. */
export async function bringLacking(editor: EditorController): Promise<void> {
  const { page } = editor;
  if (!page) return;
  const pins = page.childComponents.data.filter((each) => each instanceof MediaPin);
  const unseen = pins.filter((pin) => !lookedAt.has(addressOf(pin)));
  for (const pin of unseen) lookedAt.add(addressOf(pin));
  const lacking = await Promise.all(unseen.map(async (pin) => ((await isThere(addressOf(pin))) ? [] : pin)));
  if (page.loaded) await bringLater(editor, writeCopy(lacking.flat(), page));
}

const addressOf = (pin: MediaPin) => pictureAddress(recordingFileOf(pin.getMediaComment()?.id ?? '', pin.medium));

async function isThere(address: string): Promise<boolean> {
  const answer = await fetchFile(address).catch(() => undefined);
  await answer?.body?.cancel();
  return answer?.ok === true;
}
