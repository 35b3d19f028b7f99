/*
 * Fills a page with notes in memory and times five searches through it, against five plain filters
 * over the same strings with the same pattern.
 */
import { RE2JS } from 're2js';
import { loadKind } from '#editor/components/base/kinds.ts';
import { grepBoard } from '#editor/generating/board/search.ts';
import { QZ_Page } from '#editor/model/QZ_Page.ts';
import { amount, type Benchmark, elapsed } from './benchmark.ts';

const topics = ['the price of bread', 'a trip to Oslo', 'what the login needs', 'colours for the shop', 'who calls whom'];
/**
 * Only the topic at index 1 holds a word of the pattern, so 400 of 2,000 notes match, fewer than
 * the headLimit of 1,000.
 */
const texts = Array.from({ length: amount(2000, 100) }, (_, index) => `Note ${index} about ${topics[index % 5]}\nand a second line of it`);
const pattern = '\\b(oslo|bergen)\\b';

const { Component } = await loadKind('QZ_Note2');
const page = Object.assign(new QZ_Page(), { eid: 'page' });
for (const [index, text] of texts.entries()) {
  const note = Object.assign(new Component(), { eid: `${index}`, cid: `${index}`, text });
  note.moveBy((index % 50) * 200, Math.floor(index / 50) * 200);
  page.addComponent(note);
}

/** A pattern over 2,000 notes, with their lines and places, against the same pattern over their bare texts. */
export default {
  limit: 2,
  ours: () => elapsed(() => grepBoard(page, { pattern, headLimit: 1000 }), 5),
  bare: () =>
    elapsed(() => {
      // The pattern is in lower case and the texts say Oslo, so without this flag the bare side
      // would find nothing.
      const expression = RE2JS.compile(pattern, RE2JS.CASE_INSENSITIVE);
      return texts.filter((text) => expression.matcher(text).find());
    }, 5),
} satisfies Benchmark;
