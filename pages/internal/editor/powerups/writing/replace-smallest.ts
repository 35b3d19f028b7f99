import type { Fragment } from '@tiptap/pm/model';
import type { Transaction } from '@tiptap/pm/state';

/** Puts other blocks between two places, and leaves alone what they have in common with the present ones. */
export function replaceSmallest(change: Transaction, from: number, to: number, content: Fragment): void {
  const { doc } = change;
  const target = doc.copy(doc.content.cut(0, from).append(content).append(doc.content.cut(to)));
  const start = doc.content.findDiffStart(target.content);
  const end = doc.content.findDiffEnd(target.content);
  if (start === null || !end) return;
  const overlap = Math.max(0, start - Math.min(end.a, end.b));
  try {
    change.replace(start, end.a + overlap, target.slice(start, end.b + overlap));
  } catch {
    // Blocks of two kinds may have no common way between them.
  }
  if (!change.doc.eq(target)) change.replaceWith(0, change.doc.content.size, target.content);
}
