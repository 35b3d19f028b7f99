import { html, type TemplateResult } from 'lit';
import { type IconName, icon } from '#common/icons.ts';
import { cutText } from '#contract/cut-text.ts';
import type { Context, Conversation } from './Conversation.ts';

/** An attachment of the next message. It is read, or sent to the service, when that is. */
export interface Attachment {
  readonly icon: IconName;
  readonly name: string;
  /** The file itself, for code that can do something else with it than ask about it. */
  readonly file?: File;
  /** What is asked with it where the user writes nothing. */
  readonly wish?: string;
  fields(words: string, conversation: Conversation): Context | Promise<Context>;
}

/** The chip of an attachment, with its name and a button that removes it. */
export const attachmentChip = ({ icon: name, name: text }: Attachment, remove: () => void): TemplateResult =>
  html`<span class="qz-tag assistant-attached" id="qzVekaRefIndicator">
    ${icon(name)}<span class="qz-clip">${text}</span>
    <button id="qzVekaRefRemoveBtn" class="qz-tool is-small" aria-label="Remove ${text}" @click=${remove}>${icon('x')}</button>
  </span>`;

/** The short form of a file name; a long one keeps its beginning. */
export const shortName = (name: string): string => (name.length > 25 ? `${cutText(name, 23)}...` : name);
