/*
 * Shows a form for a subject and a text, sends them to support and tells the user what became of
 * them. Both fields write into one object that lives as long as the form, and `send` reads it when
 * the button is pressed. `submitMessage` checks and sends, and its answer decides whether the form
 * closes.
 */
import { html } from 'lit';
import { QZ_AccountManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { supportAccount } from '#common/records/people.ts';
import { shell } from '#common/shell.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { textArea, textField } from '#common/widgets/fields/text-fields.ts';
import { notice } from '#common/widgets/notice.ts';
import { alert } from '#common/widgets/questions.ts';
import { wordsOfMail } from './about-service.ts';

/** A message to the people behind the service. The form stays open until the service has it; then the user reads `thanks`. */
export async function openContactForm(thanks: string): Promise<void> {
  const message = { subject: '', text: '' };
  // Reads the value at each call, so a body that is drawn again shows what has been typed so far.
  const field = (name: keyof typeof message) => ({
    value: message[name],
    write: (value: string) => {
      message[name] = value;
    },
  });
  let isSending = false;
  const send = async (dialog: Dialog<void>) => {
    // A second click while the first is under way would send the message twice.
    if (isSending) return;
    isSending = true;
    const isSent = await submitMessage(message.subject.trim(), message.text.trim());
    isSending = false;
    if (!isSent) return;
    dialog.close();
    // A copy on this computer means that the message has reached nobody, so the alert with its
    // path takes the place of the thanks.
    const unsent = await shell.findOwnMail(supportAccount, message.subject.trim());
    if (unsent)
      void alert('No mail leaves this computer, so nobody reads your message yet', { detail: `It was written to ${unsent.path}` });
    else notice(await wordsOfMail(thanks, supportAccount, message.subject.trim()), { icon: 'check', time: 5000 });
  };
  await openDialog({
    title: 'Contact support',
    width: 480,
    body: () => html`<div class="qz-form">
      ${textField('Subject', field('subject'), { id: 'message-subject' })}${textArea('Message', field('text'), { id: 'message-text', rows: 8 })}
    </div>`,
    footer: (dialog) =>
      html`<button class="qz-btn is-large" @click=${() => dialog.close()}>Cancel</button>
        <button class="qz-btn is-main is-large" @click=${() => send(dialog)}>Send</button>`,
  });
}

async function submitMessage(subject: string, text: string): Promise<boolean> {
  if (!subject || !text) {
    // The subject comes first: with both empty, the focus and the notice are about the subject,
    // and about the text only once there is a subject.
    document.querySelector<HTMLElement>(subject ? '#message-text' : '#message-subject')?.focus();
    notice(subject ? 'Message cannot be empty' : 'Subject cannot be empty');
    return false;
  }
  try {
    await QZ_AccountManager.contactCustomerSupport(QZ_UserSession.getUser(), subject, text, navigator.appVersion);
    return true;
  } catch {
    // Answering false instead of throwing lets `send` reset its flag and leave the form open, with
    // the words still in it for another try.
    notice('The message could not be sent.');
    return false;
  }
}
