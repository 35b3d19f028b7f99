import { isSameDay, isYesterday } from 'date-fns';
import { html } from 'lit';
import { keyed } from 'lit/directives/keyed.js';
import type { QZ_VideoTextChatItem } from '#common/records/QZ_VideoTextChatItem.ts';
import { safeMessageHtml } from '#common/utils/sanitise.ts';
import { cutText } from '#contract/cut-text.ts';
import { userLocale } from '#contract/locale.ts';
import { escapedForChat } from '#contract/rooms/chat-markup.ts';
import { AnswerText } from '#subjects/assistant/AnswerText.ts';
import { type Candidate, decorateMentions } from '#subjects/mentions/mentions.ts';

/** The marks that end a sentence or a bracket are no part of an address. */
const address = /(?<![\w@.])((?:https?:\/\/|www\.)(?:[^\s<>"()]|\([^\s<>"()]*\))*(?:[^\s<>"().,;:!?']|\([^\s<>"()]*\)))/i;

/** Converts what was typed into the markup of a message, with links for its web addresses. */
export function messageOf(typed: string): string {
  const link = (text: string) => `<a href="${/^www/i.test(text) ? 'http://' : ''}${text}" class="">${text}</a>`;
  const pieces = typed.trim().split(address).map(escapedForChat);
  return pieces.map((piece, index) => (index % 2 ? link(piece) : piece)).join('');
}

/** Text, breaks, links and mentions of a message, whatever else its markup holds. */
export function messageView(message: string | null, candidates: readonly Candidate[]): unknown[] {
  return [...harmless(message).childNodes].map((node) => {
    if (node instanceof HTMLAnchorElement)
      return html`<a href=${node.href} target="_blank" rel="noopener noreferrer">${node.textContent}</a>`;
    return node instanceof Text ? decorateMentions(node.data, candidates) : '\n';
  });
}

/** An answer of Veka's, which is markdown. */
export function answerView({ id, message }: QZ_VideoTextChatItem): unknown {
  const answer = new AnswerText(Object.assign(document.createElement('div'), { className: 'qz-reply' }));
  answer.write(harmless(message).textContent);
  return keyed(id, answer.element);
}

/** A chat message as plain text on one line, no longer than a notice. */
export function plainTextMessage(message: string | null, longest = 140): string {
  const text = harmless(message).textContent.replace(/\s+/g, ' ').trim();
  return text.length > longest ? `${cutText(text, longest)}...` : text;
}

/** The day of a message, unless the one before is of the same. */
export function dateLabel(date: Date | null, previous?: Date | null): string {
  if (!date || (previous && isSameDay(date, previous))) return '';
  const now = new Date();
  if (isSameDay(date, now)) return 'Today';
  if (isYesterday(date)) return 'Yesterday';
  return date.toLocaleDateString(userLocale(), {
    month: 'short',
    day: 'numeric',
    year: date.getFullYear() === now.getFullYear() ? undefined : 'numeric',
  });
}

export const timeLabel = (date: Date | null): string =>
  date?.toLocaleTimeString(userLocale(), { hour: 'numeric', minute: '2-digit' }) ?? '';

const harmless = (message: string | null) => new DOMParser().parseFromString(safeMessageHtml(message), 'text/html').body;
