/*
 * Offers a button for each kind of question, and asks the dangerous one at once when the section
 * is drawn. The answers are not used.
 */
import { html, type TemplateResult } from 'lit';
import { alert, askText, confirm } from '#common/widgets/questions.ts';

export const title = 'Questions';

const remove = () => confirm('Delete this page?', { action: 'Delete', danger: true, detail: 'Its three child pages move up one level.' });

export const template = (): TemplateResult => {
  // A function shared with the first button, so the question can be asked again after it has been
  // answered.
  void remove();
  return html`<section>
    <button class="qz-btn" @click=${remove}>confirm, dangerous</button>
    <button class="qz-btn" @click=${() => confirm('Open the revision?', { action: 'Open' })}>confirm</button>
    <button class="qz-btn" @click=${() => alert('Folder name cannot be empty')}>alert</button>
    <button class="qz-btn" @click=${() => askText('Rename page', { label: 'Name', value: 'Cart', action: 'Rename' })}>askText</button>
  </section>`;
};
