import { reportFault } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { Unanswered } from '#common/remote.ts';
import { shell } from '#common/shell.ts';
import type { AutomationFields } from '#contract/automations/calls.ts';
import type { RunDrawing } from '#contract/automations/drawing.ts';
import { ServiceStore } from '#editor/store/ServiceStore.ts';
import { AutomationProblem, automationCall } from '#subjects/automations/call.ts';
import { blankBoard } from '#subjects/workspaces/create/starts.ts';
import { DrawingMain } from './DrawingMain.ts';
import { drawOn } from './draw-on.ts';

type Stage = AutomationFields<'keepdrawing'>['stage'];

/** A drawing belongs to the window for two minutes after each word of it. */
const wordTime = 10_000;

/** Nobody sees this window. It draws what automations have made, one after another, and ends when nothing is left. */
const user = await shell.signedInUser();
if (user) QZ_UserSession.setUser(user as never);
const { drawing } = await automationCall('claimdrawing', {}).catch(() => ({ drawing: null }));
if (drawing) {
  await draw(drawing).catch(reportFault);
  // The next board finds an empty page.
  location.reload();
} else {
  await shell.destroyWindow();
}

async function draw({ run, claim, board, what, isPictured }: RunDrawing): Promise<void> {
  let stage: Stage = what.kind === 'update' ? 'making' : 'drawing';
  const say = async (next = stage) => {
    stage = next;
    const { isYours } = await automationCall('keepdrawing', { run, claim, stage });
    if (!isYours) await shell.destroyWindow();
  };
  /** What then fails may do so for no other reason. */
  let isCut = false;
  const timer = setInterval(() => say().catch(console.warn), wordTime);
  try {
    if (stage === 'making') await say();
    if (board.isNew) await makeBoard(board);
    const main = Object.assign(new DrawingMain(), { AUTOMATIONRUN: run });
    globalThis.qz_main = main;
    const opening = main.onLoadInterface(new ServiceStore(board.id, board.company));
    main.rtc?.socket?.once('disconnect', () => {
      isCut = true;
    });
    await opening;
    // The automation may have been turned off meanwhile.
    await say();
    const drawn = await drawOn(main.editorController, what, isPictured && (() => say('picture')));
    await automationCall('enddrawing', { run, claim, boardTitle: main.editorController.projectObj?.title ?? board.title, ...drawn });
  } catch (error) {
    const isUnanswered = error instanceof Unanswered || (error instanceof AutomationProblem && !error.isAnswer);
    const isLeft = isCut || isUnanswered;
    await automationCall('enddrawing', { run, claim, ...(isLeft ? { isLeft } : { problem: (error as Error).message }) });
  } finally {
    clearInterval(timer);
  }
}

/** Makes the board under the id that the run knows, so there is never a second one. The members of its workspace hear of it. */
async function makeBoard({ id, title, space }: RunDrawing['board']): Promise<void> {
  const { makeProject } = await import('#subjects/workspaces/create/create-project.ts');
  await makeProject(blankBoard, title, space, '', id);
}
