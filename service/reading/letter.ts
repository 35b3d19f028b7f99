/*
 * Parses the source of a letter and gives it twice: as one text with sender, day and subject above
 * the body, and as separate fields. The body is the plain text, or else the HTML with its tags
 * turned into blanks.
 */
import PostalMime from 'postal-mime';
import { cutText } from '#contract/cut-text.ts';
import type { ReadItem } from '../automations/apps.ts';
import type { Letter } from '../connectors/mail/Mailbox.ts';

const longestBody = 4000;

/** A letter as automations take it. Anybody can write one. */
export async function readLetter({ source, at }: Pick<Letter, 'source' | 'at'>): Promise<ReadItem> {
  const { subject = '', from, text, html } = await PostalMime.parse(source);
  const [name, address] = [from?.name ?? '', from?.address ?? ''];
  const body = cutText((text ?? html?.replace(/<[^<>]*>/g, ' ') ?? '').trim(), longestBody);
  // The day is that of UTC, as toISOString gives it.
  const received = new Date(at).toISOString().slice(0, 10);
  const sender = name && address ? `${name} <${address}>` : name || address;
  return {
    text: `From: ${sender}\nReceived: ${received}\nSubject: ${subject}\n\n${body}`,
    fields: { subject, received, address, from: name || address, text: body },
  };
}
