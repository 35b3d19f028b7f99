/*
 * Puts a seat offer to the user in a dialog and passes a yes or a no on to the team service.
 */
import { html } from 'lit';
import { QZ_TeamManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { QZ_LogShared } from '#common/records/logs.ts';
import { openDialog } from '#common/widgets/dialog.ts';

/** Asks the user whether they join the team that has a seat for them. False if they leave it for later. */
export async function answerSeat({ creatorName, creator, logDataObj }: QZ_LogShared): Promise<boolean> {
  // Three outcomes: true and false come from the buttons, undefined from closing the dialog
  // without either.
  const isAccepted = await openDialog<boolean>({
    title: `Join the team of ${creatorName || creator}?`,
    isQuestion: true,
    width: 420,
    body: () =>
      'You use its brands, packs and templates. Its owner can ask for a code when you sign in, and members can hand you their spaces. What is shared with you stays so either way.',
    footer: (dialog) =>
      html`<button class="qz-btn is-large" @click=${() => dialog.close(false)}>No, thanks</button>
        <button class="qz-btn is-main is-large" @click=${() => dialog.close(true)}>Join the team</button>`,
  });
  // Compared with undefined because false is an answer too, and has to reach the service.
  if (isAccepted === undefined) return false;
  // A failure here rejects to the caller, so true means that the answer went through.
  await QZ_TeamManager.answerSeat(QZ_UserSession.getUser(), String(logDataObj.company), isAccepted);
  return true;
}
