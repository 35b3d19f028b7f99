/*
 * Shows a contact form in a dialog and sends what was typed to customer support. The fields write
 * into one object kept for as long as the form, and the Send button hands its two strings on
 * together with the dialog. The sending step decides whether the dialog closes, so a refused or
 * failed message leaves the words in place.
 */
import { html } from 'lit';
import { QZ_AccountManager } from '../../common/managers.ts';
import { QZ_UserSession } from '../../common/QZ_UserSession.ts';
import { type Dialog, openDialog } from '../../common/widgets/dialog.ts';
import { notice } from '../../common/widgets/notice.ts';
import { textArea, textField } from '../../common/widgets/text-fields.ts';
import type { QZ_Main } from '../QZ_Main.ts';

/** Messages to the people behind the service. */
export const supportOperations = {
  async openContactForm(): Promise<void> {
    const message = { subject: '', text: '' };
    // Reads the value afresh whenever the body is drawn, so a redraw shows what was typed so far.
    const field = (name: keyof typeof message) => ({
      value: message[name],
      write: (value: string) => {
        message[name] = value;
      },
    });
    await openDialog({
      title: 'Contact support',
      width: 480,
      body: () => html`<div class="qz-form">
        ${textField('Subject', field('subject'), { id: 'message-subject' })}${textArea('Message', field('text'), { id: 'message-text', rows: 8 })}
      </div>`,
      footer: (dialog) =>
        html`<button class="qz-btn is-large" @click=${() => dialog.close()}>Cancel</button>
          <button class="qz-btn is-main is-large" @click=${() => this.submitMessage(message.subject, message.text, dialog)}>Send</button>`,
    });
  },

  /** The form stays open until the service has the message. */
  async submitMessage(subject: string, text: string, form: Dialog<void>): Promise<void> {
    // Blanks alone count as empty. If both are empty, the subject comes first in the list and is
    // the one reported.
    const missing = [!subject.trim() && 'subject', !text.trim() && 'text'].find(Boolean);
    if (missing) {
      // The word completes an id given in the form, `message-subject` or `message-text`, so both
      // places must change together.
      document.querySelector<HTMLElement>(`#message-${missing}`)?.focus();
      notice(missing === 'subject' ? 'Subject cannot be empty' : 'Message cannot be empty');
      return;
    }
    try {
      await QZ_AccountManager.contactCustomerSupport(QZ_UserSession.getUser(), subject.trim(), text.trim(), navigator.appVersion);
    } catch {
      notice('The message could not be sent.');
      return;
    }
    form.close();
    notice('Message Sent', { icon: 'check' });
  },
} satisfies ThisType<QZ_Main>;
