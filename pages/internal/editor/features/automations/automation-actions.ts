import { problemText } from '#common/problems.ts';
import { QZ_Global } from '#common/QZ_Global.ts';
import { isCopied } from '#common/utils/clipboard.ts';
import { notice } from '#common/widgets/notice.ts';
import { confirm } from '#common/widgets/questions.ts';
import type { KeptAutomation } from '#contract/automations/calls.ts';
import type { AutomationRun } from '#contract/automations/run.ts';
import { AutomationProblem, automationCall } from '#subjects/automations/call.ts';
import { automationHash } from '../../window/automation-links.ts';
import type { QZ_AutomationsController } from './QZ_AutomationsController.ts';

// What the user can do with one automation, in the list, in the builder and in its history.

/** Turns an automation on or off. Its switch moves at once, and is set right by the answer. */
export async function toggleCard(page: QZ_AutomationsController, id: string, active: boolean): Promise<void> {
  const before = page.find(id);
  if (!before) return;
  page.notes.delete(id);
  page.apply({ ...before, active });
  try {
    const { automation } = await automationCall('toggle', { id, active });
    if (!page.apply(automation)) await page.reload();
  } catch (error) {
    page.apply(before);
    const { moves } = page;
    await page.reload(undefined, true);
    const kept = page.find(id);
    const needsApp = error instanceof AutomationProblem && error.refusal.needsConnect;
    if (!needsApp || !kept || moves !== page.moves) return page.tellHere(id, error);
    // The builder has the button that mends it.
    page.building.edit(kept);
    page.building.builder?.tell(page.building.builder.failureOf(problemText(error)));
  }
}

/** Makes a copy, which takes the place of an automation that is open in the builder. */
export async function duplicateAutomation(page: QZ_AutomationsController, id: string): Promise<void> {
  let made = '';
  await attempt(page, id, async () => {
    made = (await automationCall('duplicate', { id })).automation.id;
  });
  const copy = page.find(made);
  if (copy && page.shownId === id) page.building.edit(copy);
  else if (copy) page.fresh = made;
  page.redraw();
}

/** Deletes an automation with the list of its runs, once the user has agreed. */
export async function deleteAutomation(page: QZ_AutomationsController, { id, name }: KeptAutomation): Promise<void> {
  if (
    !(await confirm('Delete it for good?', {
      detail: `“${name}” and the list of its runs go. Boards that it has made stay.`,
      action: 'Delete',
      refusal: 'Keep',
      danger: true,
    }))
  )
    return;
  await attempt(page, id, () => automationCall('delete', { id }));
  if (!page.find(id) && page.shownId === id) page.showList();
}

export async function copyAutomationLink(id: string): Promise<void> {
  const link = QZ_Global.websiteURL() + automationHash([id]);
  notice((await isCopied(link)) ? 'Link copied' : 'Could not copy');
}

/** Runs an automation. The card in its row counts steps and seconds until the run has ended. */
export async function runAutomation(page: QZ_AutomationsController, automation: KeptAutomation): Promise<void> {
  const { id } = automation;
  page.notes.delete(id);
  try {
    const { run } = await automationCall('run', { id });
    page.followed.follow(id, run);
  } catch (error) {
    page.notes.set(id, problemText(error));
    page.redraw();
  }
}

/** Runs an automation again; if it is open in the builder, what stands there now, saved first. */
export async function runAgain(page: QZ_AutomationsController, automation: KeptAutomation): Promise<void> {
  const { builder } = page.building;
  if (page.view === 'builder' && builder?.copy.id === automation.id) await builder.run();
  else await runAutomation(page, automation);
}

/** Sends what a run has made: its last step, which waits or has failed. What may have arrived is only sent again when the user says so. */
export async function sendRun(page: QZ_AutomationsController, automation: KeptAutomation, run: AutomationRun): Promise<void> {
  const { id } = automation;
  const question = { detail: 'It was cut off on its way, so it may be there already. Look there first.', action: 'Send it again' };
  if (run.mayHaveArrived && !(await confirm('Send it a second time?', question))) return;
  await attempt(page, id, async () => {
    const { run: sending } = await automationCall('send', { id, run: run.id, ...(run.mayHaveArrived && { again: true }) });
    page.followed.follow(id, sending, page.view !== 'history');
  });
  if (page.view === 'history' && page.history?.id === id) await page.showHistory(id);
}

async function attempt(page: QZ_AutomationsController, id: string, work: () => Promise<unknown>): Promise<void> {
  page.notes.delete(id);
  try {
    await work();
    await page.reload();
  } catch (error) {
    page.tellHere(id, error);
    await page.reload(undefined, true);
  }
}
