import { html } from 'lit';
import { isFromRight } from '../utils/from-right.ts';

/** A sentence of the interface runs from the left. A name that it quotes keeps its brackets and its full stop where its own letters want them. */
export const withQuotedNames = (sentence: string): unknown =>
  isFromRight(sentence)
    ? sentence.split(/(?<=“)([^”]+)(?=”)/).map((part, index) => (index % 2 === 1 ? html`<bdi>${part}</bdi>` : part))
    : sentence;
