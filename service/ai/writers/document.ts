import { z } from 'zod';
import { name } from '#contract/ai/limits.ts';
import { htmlEncode } from '#contract/markup.ts';
import { writer } from '../writer.ts';

/** A document as a model writes it. */
const document = z.object({
  title: name,
  sections: z.array(z.object({ heading: name, text: z.string().optional(), points: z.array(name).optional() })).min(1),
});

const paragraphs = (text = '') =>
  text
    .split(/\s*\n\s*/)
    .filter(Boolean)
    .map((line) => element('p', line))
    .join('');
const element = (tag: string, text: string) => `<${tag}>${htmlEncode(text)}</${tag}>`;
const list = (points: readonly string[] = []) =>
  points.length > 0 ? `<ul>${points.map((point) => element('li', point)).join('')}</ul>` : '';

export default writer({
  asked: ['gendoc'],
  answers: document,
  reply: ({ title, sections }) => ({
    generatedDoc: [
      element('h1', title),
      ...sections.map(({ heading, text, points }) => element('h2', heading) + paragraphs(text) + list(points)),
    ].join(''),
  }),
});
