/*
 * Checks chosen files and uploads them one at a time, with one progress card for the whole window.
 * New design files and new versions both go through `send`; they differ in path, fields, limit and
 * in how an arrival is announced. Each file is uploaded, then its small picture if it has one, and
 * then it is announced. A file that fails is reported by name, and the next one follows.
 */
import './designs.css';
import { html, nothing, render } from 'lit';
import { problemText } from '#common/problems.ts';
import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { uploadFile } from '#common/remote.ts';
import { pickFiles } from '#common/utils/pick-files.ts';
import { progressBar } from '#common/widgets/progress.ts';
import { alert } from '#common/widgets/questions.ts';
import { type Faults, faultsOf } from '#contract/records/DesignFileRecord.ts';
import { announceChange, announceNew, fetchItem } from './announce.ts';
import { posterOf } from './viewers/posters.ts';

/** Uploads design files, each as an item of the workspace. */
export async function uploadDesignFiles(files: File[], spaceid: string): Promise<void> {
  // The limit counts the files as chosen, before any is refused; with 21 of them none is sent.
  if (files.length > 20) return alert('Maximum of 20 design files can be selected at once');
  await send(files, undefined, 'designfileupload', { spaceid }, async (id) => announceNew(await fetchItem(id)));
}

/** Answers the id of the last version that has arrived. */
export async function uploadVersions(files: File[], { id, category }: QZ_Project): Promise<string | undefined> {
  if (files.length > 5) return void (await alert('Only 5 versions can be uploaded at a time'));
  const announce = () => announceChange('atelion_adddesignfileversion', id);
  // Results stand in the order of the files, with undefined for a failed one: from "a", "b",
  // undefined the answer is "b".
  return (await send(files, category, 'designversionupload', { designfileid: id }, announce)).findLast(Boolean);
}

export const chooseDesignFiles = (): Promise<File[]> =>
  pickFiles({ accept: '.jpg,.jpeg,.gif,.png,.svg,.pdf,.mp4,.ogg,.ogv,.webm,.mp3,.wav', multiple: true });

/** The files that pass, and one sentence for each kind of refusal. */
export function validateUploadFiles<Given extends Pick<File, 'type' | 'size'>>(files: Given[], category?: string) {
  const faults = files.map((file) => faultsOf(file, category));
  // Merging leaves one sentence for each kind, so three files that are too large give a single
  // refusal. `faults` itself stays in step with `files`, and the filter below looks up each file
  // by its index.
  const { category: kind, format, size }: Faults = Object.assign({}, ...faults);
  return {
    accepted: files.filter((_file, index) => Object.keys(faults[index] ?? {}).length === 0),
    refusals: [kind, format, size].filter((refusal) => refusal !== undefined),
  };
}

/** The uploads of the window go one after another; the count starts anew when all are done. */
const queue = { last: Promise.resolve<unknown>(undefined), count: 0, taken: 0, name: '' };
/**
 * A manual popover stays open when the user clicks elsewhere; only the code takes it away.
 */
const card = Object.assign(document.createElement('div'), { className: 'design-uploads', popover: 'manual', role: 'status' });

function send(
  files: File[],
  category: string | undefined,
  path: string,
  fields: Record<string, string>,
  announce: (id: string) => Promise<void>,
) {
  const { accepted, refusals } = validateUploadFiles(files, category);
  for (const refusal of refusals) void alert(refusal);
  // Raised before the files start, so that files added during an upload belong to the same count:
  // 3 and then 2 more make 5.
  queue.count += accepted.length;

  const sendOne = async (file: File): Promise<string | undefined> => {
    Object.assign(queue, { taken: queue.taken + 1, name: file.name });
    showProgress();
    try {
      const ids: { designfileid: string; versionid: string } = JSON.parse(await uploadFile(path, fields, file));
      // The file stands without its small picture.
      await posterOf(file)
        .then((poster) => poster && uploadFile('designposterupload', ids, poster))
        .catch(() => {});
      await announce(ids.designfileid);
      return ids.versionid;
    } catch (error) {
      // The failure ends here and resolves to undefined. A rejection would remain in `queue.last`,
      // and `then` would skip the files that wait behind it.
      return void alert(`“${file.name}” could not be uploaded.`, { detail: problemText(error) });
    } finally {
      // Equal only at the last waiting file, whichever call it came from.
      if (queue.taken === queue.count) {
        Object.assign(queue, { count: 0, taken: 0 });
        card.remove();
      }
    }
  };
  const enqueue = (file: File) => {
    const sent = queue.last.then(() => sendOne(file));
    queue.last = sent;
    return sent;
  };
  return Promise.all(accepted.map(enqueue));
}

function showProgress(): void {
  const { count, taken, name } = queue;
  // The file under way is counted as taken, so the second of four shows 50%.
  const counted = html`<span class="qz-count">${taken}/${count} · ${Math.round((taken / count) * 100)}%</span>`;
  // A single file would stand at 1 from the start, so the bar gets no share.
  const bar = progressBar('Uploading', count > 1 ? taken / count : undefined);
  render(
    html`<div class="qz-line"><span class="qz-clip qz-grow">Uploading ${name}</span>${count > 1 ? counted : nothing}</div>${bar}`,
    card,
  );
  // The card must be in the page before it can be shown. Appending it again first takes it out,
  // which closes the popover, so it can be opened anew for each file.
  document.body.append(card);
  card.showPopover();
}
