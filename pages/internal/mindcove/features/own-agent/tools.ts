/*
 * Carries out on the board what an agent asks for and answers with what the agent is to hear.
 * runTool is the way in: it refuses what cannot run here, turns component ids into cids, and picks
 * the tool by the tag of the frame. Whatever brings pictures goes through draw, which finds the
 * slots, asks the user once, has the pictures made in batches and fills them in; artifact and
 * server-gen use the same path. Failures are thrown as errors whose words explain them, and
 * changes are saved together a moment later by persistBoard.
 */
import { dataAddress } from '#common/media/data-file.ts';
import { fetchFile, pictureAddress } from '#common/media/picture-address.ts';
import { tellProblem } from '#common/problems.ts';
import { notice } from '#common/widgets/notice.ts';
import type { PictureSlot, PlanPick, ToolFrame } from '#contract/ai/agent-frames.ts';
import { things } from '#contract/ai/things.ts';
import { withSmallFirst } from '#contract/automations/words.ts';
import { isRecord } from '#contract/plain-data.ts';
import type { QueryName } from '#contract/rooms/queries.ts';
import { convertContent } from '#editor/components/base/convert-content.ts';
import { convertTargetsOf, readableCompName } from '#editor/components/base/converting.ts';
import type { Generated } from '#editor/components/base/GeneratingToolbar.ts';
import type { Envelope } from '#editor/generating/AIToolsController.ts';
import { looksOf } from '#editor/generating/looks.ts';
import { obstacleIn } from '#editor/generating/obstacle.ts';
import type { QZ_Page } from '#editor/model/QZ_Page.ts';
import type { BoardController } from '../../canvas/BoardController.ts';
import type { BoardAssistant } from '../assistant/BoardAssistant.ts';
import { type Asset, fillSlots, slotsIn } from './picture-slots.ts';

type Run<Name extends ToolFrame['t']> = (
  editor: BoardController,
  frame: Extract<ToolFrame, { t: Name }>,
  /** The user wants none of it any more. */
  signal: AbortSignal,
) => unknown;

/** The tools that need a project of the service, which a local file is not. */
const SERVER_ONLY_FRAMES: readonly ToolFrame['t'][] = ['pictures', 'read-picture', 'server-gen', 'artifact', 'read-artifact'];
/** The tools that bring something onto the board. A user who may not do that is asked nothing, and no picture is drawn in vain. */
const CHANGING_FRAMES: readonly ToolFrame['t'][] = ['draw', 'plan-pick', 'make', 'work', 'convert', 'server-gen', 'artifact'];

/**
 * The mapped type demands one entry for each tag of ToolFrame, so a tag added to the contract does
 * not compile until it has its tool here.
 */
const tools: { readonly [Name in ToolFrame['t']]: Run<Name> } = {
  async query(editor, { name, query }) {
    const { queries } = await import('#editor/generating/queries.ts');
    // Only the object's own keys count, so a name that every object inherits, such as
    // "constructor", is refused and not called.
    if (!Object.hasOwn(queries, name)) throw new Error(`There is no query "${name}".`);
    return queries[name as QueryName](editor, query);
  },

  async draw(editor, { gdata, isOnline, label }, signal) {
    const slots = slotsIn(gdata);
    const { pictures, missing } = await drawPictures(editor, label, slots, signal);
    // With slots, filling runs even when no picture was made: a slot without its picture is
    // emptied, so that its prompt does not show as text on the board.
    const filled = slots.length > 0 ? fillSlots(gdata, pictures) : gdata;
    const drawn = await (await editor.use('agentController'))?.draw(filled as Envelope, isOnline);
    if (!drawn || 'problem' in drawn) throw new Error(drawn?.problem);
    persistBoard(editor);
    // A count of 0 is dropped by the filter. With 12 slots and 10 pictures the agent also hears
    // "Pictures that could not be drawn: 2."
    const text = [onBoard(drawn.cids.map((cid) => ({ cid }))), missing && `Pictures that could not be drawn: ${missing}.`]
      .filter(Boolean)
      .join(' ');
    return drawn.looks ? { text, looks: drawn.looks } : text;
  },

  /** Lets the user choose from a plan. If nobody can be asked, the agent goes on with every item. */
  async 'plan-pick'(editor, plan): Promise<PlanPick> {
    try {
      // The await matters: a promise returned without it would reject outside this try, and the
      // agent would get an error where it should go on with every item.
      return await (await assistantOf(editor)).showLocalPlanPicker(plan);
    } catch (error) {
      console.error('[agent] The plan could not be shown:', error);
      return { auto: true };
    }
  },

  async make(editor, { boardTitle, items }, signal) {
    return (await assistantOf(editor)).makePlanned(boardTitle, items, signal);
  },

  async work(editor, { steps }, signal) {
    const text = (await (await assistantOf(editor)).doWork(steps, signal)) ?? 'It is done.';
    // Only steps that fill name a component that was there before. They are looked up after the
    // work, and a cid that leads to nothing adds nothing to the list.
    const changed = steps.flatMap((step) => (step.do === 'fill' ? (editor.page?.getComponentByCID(step.cid) ?? []) : []));
    const looks = await looksOf(changed);
    return { text, ...(looks && { looks }) };
  },

  async convert(editor, { cid, to, words }, signal) {
    const component = editor.page?.getComponentByCID(cid);
    if (!component) throw new Error(`There is no component "${cid}" on the board.`);
    const targets = convertTargetsOf(component).map((target) => ({ tocomp: target, name: readableCompName(target) }));
    const known = `It can be converted into: ${targets.map(({ name }) => name).join(', ') || 'nothing'}.`;
    // Without a target the call is a question, and the list of possible names is its answer. A
    // wrong name fails with the same list, so the agent can choose again from it.
    if (!to) return known;
    const target = targets.find(({ name }) => name.toLowerCase() === to.toLowerCase());
    if (!target) throw new Error(known);
    const answer = await convertContent(component as Generated, target, words, {}, signal);
    persistBoard(editor);
    return onBoard(answer?.made ?? []);
  },

  // The converted artifact is drawn by calling tools.draw directly. runTool has already checked
  // for obstacles and replaced the ids, and the pictures in it are asked for and filled as in any
  // other drawing.
  async artifact(editor, frame, signal) {
    const { convertArtifact } = await import('./convert-artifact.ts');
    const answer = await convertArtifact(
      editor,
      frame,
      (gdata) => tools.draw(editor, { t: 'draw', id: 0, label: '', gdata }, signal) as Promise<unknown>,
    );
    persistBoard(editor);
    return answer;
  },

  async 'read-artifact'(editor, frame) {
    return (await import('./convert-artifact.ts')).readArtifactFiles(editor, frame);
  },

  web(_editor, { op, url }) {
    // This tool is not among SERVER_ONLY_FRAMES, so runTool lets it pass for a local file and the
    // refusal has to come from here.
    if (qz_main.FILEMODE) throw new Error('Reading web pages runs on Quazel and is not available for a local file.');
    const address = url.trim();
    if (!address) throw new Error('A full http(s) URL is required.');
    if (!['fetch', 'styles', 'images'].includes(op)) throw new Error(`Unknown web operation "${op}".`);
    return qz_main.rtc?.webExtractCall(op, address);
  },

  pictures: (_editor, { slots }) => qz_main.rtc?.bridgeMediaFill(slots),

  async 'read-picture'(_editor, { url }) {
    const response = await fetchFile(url);
    const picture = await response.blob();
    // An error page or a text can arrive as a readable body too, so both the status and the type
    // of the content must fit before it is handed on as a picture.
    if (!response.ok || !picture.type.startsWith('image/')) throw new Error('This picture cannot be read.');
    return dataAddress(picture);
  },

  async 'server-gen'(editor, { label, prompt, makes = 'image' }, signal) {
    const { comp, field } = things[makes];
    const request = { prompt, userPrompt: prompt, bridgeGenId: crypto.randomUUID() };
    const what = withSmallFirst(label);
    notice(`Generating your ${what}…`);
    // The request ends with whichever comes first, the user's cancelling or the time limit of 15 ×
    // 60,000 = 900,000 milliseconds. The constant stands below this table, which works because it
    // is read only when the tool runs.
    const answer = await qz_main.rtc?.askAI(
      'gencompdata',
      { comptype: comp, data: request },
      'agent',
      AbortSignal.any([signal, AbortSignal.timeout(patience)]),
    );
    // Each kind of thing has its own field for the result. An answer without that field counts as
    // a failure, and nothing is drawn.
    if (!answer?.data?.[field]) throw new Error(`Quazel AI could not generate the ${what}.`);
    const drawn = await tools.draw(editor, { t: 'draw', id: 0, label, gdata: { ...answer, aitype: 'gencomp', comp } }, signal);
    notice(`Your ${what} is on the board.`, { icon: 'check' });
    return drawn;
  },
};

/** How long the service may take for a picture, in milliseconds. */
const patience = 15 * 60_000;

/** Runs a tool of an agent on the board. Answers what the agent hears of it, also why something fails. */
export async function runTool(editor: BoardController, frame: ToolFrame, signal: AbortSignal): Promise<unknown> {
  if (qz_main.FILEMODE && SERVER_ONLY_FRAMES.includes(frame.t)) throw new Error('This needs a cloud project.');
  // Tools that only read skip this check, so an agent can still look at a board that it may not
  // change.
  const obstacle = CHANGING_FRAMES.includes(frame.t) && obstacleIn(editor);
  if (obstacle) throw new Error(obstacle);
  return (tools[frame.t] as Run<ToolFrame['t']>)(editor, withCids(frame, editor.page) as ToolFrame, signal);
}

/** An agent is told two ids of a component, and may name either. */
function withCids(value: unknown, page: QZ_Page | null): unknown {
  // A cid wins over an id. A string that is neither, such as a title or a prompt, stays as it is,
  // which is why the whole frame can be walked without knowing its fields.
  if (typeof value === 'string') return page?.getComponentByCID(value) ? value : (page?.getComponentByID(value)?.cid ?? value);
  if (Array.isArray(value)) return value.map((each) => withCids(each, page));
  return isRecord(value) ? Object.fromEntries(Object.entries(value).map(([name, each]) => [name, withCids(each, page)])) : value;
}

const onBoard = (made: readonly { readonly cid: string }[]): string =>
  `It is on the board. Its ids: ${made.map(({ cid }) => cid).join(', ')}`;

/** Draws the pictures, if the user wants them. What an agent draws comes without those that cannot be had. */
async function drawPictures(editor: BoardController, label: string, slots: readonly PictureSlot[], signal: AbortSignal) {
  const pictures: Asset[] = [];
  if (slots.length === 0) return { pictures, missing: 0 };
  const { withPictures, isCancelled } = await (await assistantOf(editor)).showLocalImageAsk(label);
  if (isCancelled) throw new Error('The user has cancelled this.');
  // A user who declines pictures gets none, but nothing is reported as missing, since nothing was
  // tried.
  if (!withPictures) return { pictures, missing: 0 };
  // Goes in steps of mostAtOnce: 23 slots make calls of 10, 10 and 3. The signal is looked at
  // between the calls, so a cancelled drawing starts no further batch.
  for (let first = 0; first < slots.length; first += mostAtOnce) {
    signal.throwIfAborted();
    const filled = await qz_main.rtc?.bridgeMediaFill(slots.slice(first, first + mostAtOnce)).catch(tellProblem);
    // A batch without an answer ends the loop. Pictures of earlier batches are kept and the rest
    // count as missing: if the second of three batches fails for 23 slots, 10 are there and 13 are
    // missing.
    if (!filled) break;
    pictures.push(...(filled.items ?? []).map((item) => ({ ...item, url: pictureAddress(String(item.imageID)) })));
  }
  return { pictures, missing: slots.length - pictures.length };
}

/** How many pictures are drawn for one call. */
const mostAtOnce = 10;

/**
 * Shared by all calls in this window: while it is true a save is already waiting, and further
 * changes need none of their own.
 */
let willSave = false;

/** Soon: an agent often draws several things in a row. */
function persistBoard(editor: BoardController): void {
  if (willSave) return;
  willSave = true;
  setTimeout(() => {
    // Reset before the save, so that a change made from then on plans a new one. The wait runs
    // from the first change and is not prolonged by later ones.
    willSave = false;
    editor.saveUnasked();
  }, 1200);
}

async function assistantOf(editor: BoardController): Promise<BoardAssistant> {
  const assistant = await editor.use('hvoController');
  if (!assistant) throw new Error('There is no conversation here.');
  return assistant as BoardAssistant;
}
