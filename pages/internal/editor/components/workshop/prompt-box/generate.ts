/*
 * Sends the words of a prompt box, with its settings and any attached file, to the AI source and
 * places what comes back on the page beside the box. The box is looked up again by its cid after
 * the answer, then what was made is moved and a history record added in one edit, joined to the
 * undo step of its making. Once the shared session has settled, the place is checked again a few
 * times, since another user's result may have landed on the same spot.
 */
import { dataAddress } from '#common/media/data-file.ts';
import { localAIConnected } from '#common/utils/ai.ts';
import { areOverlapping } from '#common/utils/geometry.ts';
import { anything } from '#contract/skills.ts';
import { boxAround, outerBox } from '#editor/model/box-around.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import type { QZ_Page } from '#editor/model/QZ_Page.ts';
import { rootGroupOf } from '#editor/model/riding.ts';
import { OneStep } from '#editor/model/undo/OneStep.ts';
import { readDocument } from '#subjects/assistant/read-document.ts';
import { uploadPromptPicture } from '#subjects/assistant/upload-prompt-picture.ts';
import { aiSource } from '../../base/ai-source.ts';
import { freeSpotBeside } from '../../sections/designs/free-spot.ts';
import { modelFields } from './models.ts';
import type { QZ_AIPromptBox_ID } from './QZ_AIPromptBox_ID.ts';

/** Has something made from a prompt, beside the box. One undo takes it back with its record. */
export async function generate(box: QZ_AIPromptBox_ID, words: string, file: File | undefined, signal: AbortSignal): Promise<void> {
  const source = aiSource();
  const { eid, cid, systemPrompt, onPage: page } = box;
  // An empty output type asks for anything, and the history record keeps that same value.
  const outputType = box.outputType || anything;
  if (!source || !page) throw new Error('There is no connection to the service.');
  const { prop, id } = box.getActiveModelInfo();
  const request = {
    prompt: words,
    userPrompt: words,
    outputType,
    fromconvert: eid,
    container: true,
    ...(box.withImages && { enableImages: true }),
    ...(systemPrompt && { instructions: systemPrompt }),
    ...(id && { [modelFields[prop]]: id }),
    ...(file && (await materialOf(box, file))),
  };
  // Reading or uploading the file takes no signal, so a cancellation meanwhile is noticed here,
  // before the request goes out.
  signal.throwIfAborted();
  const { made } = await source.aiToolSync(request, 'genprompt', signal);
  const [first] = made;
  // The page may have changed during the wait. Without the box there is nothing to place beside,
  // and no record is written.
  const asking = page.getComponentByCID(cid) as QZ_AIPromptBox_ID | null;
  if (!first || !asking) return;
  // The last step is that in which it was made.
  const step = new OneStep(page.undo.at(-1));
  step.add(page.undo, () => {
    const finish = () => {
      // A result that is not on this page stays where it is, but is still recorded.
      if (first.onPage === page) moveBeside(page, asking, made);
      asking.addHistoryRecord(words, outputType, first.eid);
    };
    QZ_ChangeManager.edit([asking], finish, { page, reselect: true });
  });
  // The place after the first move. If the result has left it by the time of a check, whoever
  // moved it is respected.
  const { x, y } = first;
  const makeWay = () => {
    const box = page.getComponentByCID(cid) as QZ_AIPromptBox_ID | null;
    const isWhereItCame = first.x === x && first.y === y;
    if (box && isWhereItCame && isOnEarlier(page, box, first))
      step.add(page.undo, () => QZ_ChangeManager.edit([null], () => moveBeside(page, box, made), { page }));
  };
  // What the other got may arrive later than the answer to one's own, and still count as the earlier.
  void qz_main.rtc?.settled(page.eid).then(() => {
    // Tries at once, after one second and after four. A try that moves the result changes its x or
    // y, so the later ones leave it alone.
    for (const wait of [0, 1000, 4000]) setTimeout(makeWay, wait);
  });
}

/** Whether somebody else got something at the same moment, and to the same place. Whose record comes later makes way. */
function isOnEarlier(page: QZ_Page, { history }: QZ_AIPromptBox_ID, made: QZ_Component): boolean {
  // With the record at index 2, records 0 and 1 are compared. A missing record gives -1, which
  // becomes an empty slice and so false.
  const index = history.findIndex(({ generatedEid }) => generatedEid === made.eid);
  return history.slice(0, Math.max(0, index)).some(({ generatedEid }) => {
    const other = page.getComponentByID(generatedEid);
    return other && made.onPage === page && areOverlapping(outerBox(other), outerBox(made));
  });
}

/** What the user has attached, as a request has it. */
async function materialOf({ editor }: QZ_AIPromptBox_ID, file: File): Promise<{ imageurl: string } | { content: string }> {
  if (!file.type.startsWith('image/')) return { content: await readDocument(file) };
  if (localAIConnected()) return { imageurl: await dataAddress(file) };
  const { id = '', company = '' } = editor?.projectObj ?? {};
  return { imageurl: (await uploadPromptPicture(file, id, company)).imageUrl };
}

function moveBeside(page: QZ_Page, box: QZ_AIPromptBox_ID, made: readonly QZ_Component[]): void {
  // Several components of one group count as that group once, so it is not moved twice.
  const items = [...new Set(made.map((component) => rootGroupOf(component) ?? component))];
  const components = page.groupManager.componentsOf(page.frames?.withContents(items) ?? items);
  const moved = new Set([...components, ...page.connections.between(components)]);
  const present = boxAround(items.map(outerBox));
  // Connectors do not count as obstacles, nor does what is being moved itself.
  const others = page.childComponents.data.filter((each) => !moved.has(each) && !each.CONNECTOR);
  const { x, y } = freeSpotBeside(outerBox(box), present, others);
  // One rounded distance for all keeps their arrangement: from 100 to 340.6 each moves by 241.
  for (const component of moved) component.moveBy(Math.round(x - present.x), Math.round(y - present.y));
}
