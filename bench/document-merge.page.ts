import { joinOps, type Op, readRichText, withOps } from '#contract/powerups/rich-text.ts';
import { mergeDocuments } from '#editor/model/sharing/merge-documents.ts';
import { amount, type Benchmark, elapsed } from './benchmark.ts';
import { longDocument } from './support/half-year.ts';

const form = new DOMParser().parseFromString(longDocument(amount(60, 3)), 'text/xml');
const base = form.querySelector('property')?.textContent ?? '';
const { pdoc, ops } = readRichText(base);
const write = (ops: readonly Op[]) => JSON.stringify(withOps(pdoc, ops));

const bold = joinOps(ops.map((op) => (op.insert === '\n' ? op : { ...op, attributes: { bold: true } })));
const pages = Array.from({ length: amount(3000, 100) }, (_, index) => `word${index}`).join(' ');
const [mine, theirs] = [write([...bold, { insert: `${pages}\n` }]), write([{ insert: 'They say: ' }, ...ops])];

/** One makes a document of 60 pages bold and pastes five more, while another writes: putting the two together, against reading and writing all three. */
export default {
  limit: 11,
  ours: () => elapsed(() => mergeDocuments(base, mine, theirs), 5),
  bare: () => elapsed(() => [base, mine, theirs].map((text) => write(readRichText(text).ops)), 5),
} satisfies Benchmark;
