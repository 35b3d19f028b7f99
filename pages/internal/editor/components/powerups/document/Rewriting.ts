import type { Node } from '@tiptap/pm/model';
import type { Transaction } from '@tiptap/pm/state';
import type { Op } from '../../../../../../contract/powerups/rich-text.ts';
import { tellProblem } from '../../../../common/problems.ts';
import { requireAI } from '../../../../common/utils/ai.ts';
import { mergeOps } from '../../../../common/utils/merge-ops.ts';
import { display_ActionIndicator } from '../../../../common/utils/notices.ts';
import { alert } from '../../../../common/widgets/questions.ts';
import { opsOfTree } from './additions.ts';
import { withNewWords, wordsOf } from './new-words.ts';
import type { QZ_Document_ID } from './QZ_Document_ID.ts';
import type { RichView } from './RichView.ts';

/** What the AI can do to selected words. */
export const rewrites = { rephrase: 'Rephrase', makelonger: 'Make longer', makeshorter: 'Make shorter' } as const;

export const tones = {
  nostyle: 'No tone',
  friendly: 'Friendly',
  professional: 'Professional',
  confident: 'Confident',
  casual: 'Casual',
  straightforward: 'Straightforward',
} as const;

/** Has the AI rewrite a part of a document. The answer takes the place of that part, wherever it stands by then. */
export class Rewriting {
  private job: AbortController | undefined;

  constructor(
    private readonly component: QZ_Document_ID,
    private readonly changed: () => void,
  ) {}

  get isBusy(): boolean {
    return this.job !== undefined;
  }

  cancel(): void {
    this.job?.abort();
  }

  async ask(view: RichView, kind: keyof typeof rewrites): Promise<void> {
    const { component } = this;
    const { state } = view.editor;
    const { doc, selection } = state;
    const { from, to } = selection;
    if (!doc.textBetween(from, to, ' ').trim()) {
      await alert('No text is selected');
      return;
    }
    const { rtc } = qz_main;
    if (this.isBusy || !rtc || !requireAI()) return;
    const job = new AbortController();
    this.job = job;
    this.changed();
    const range = new FollowedRange(view, from, to);
    const before = partOf(doc, from, to);
    view.editor.view.focus();
    try {
      rtc.checkCredits();
      const data = { prompt: '', genTextType: kind, existingText: wordsOf(before), aitone: component.document?.aitone ?? 'nostyle' };
      const answer = await rtc.askAI('aitool', { aitype: 'gentext', data }, 'aitool:gentext', job.signal);
      const text = String(answer.data?.generatedtext ?? '').trim();
      if (text) this.take(view, range, doc, withNewWords(text, before));
    } catch (error) {
      if (!job.signal.aborted) tellProblem(error);
    } finally {
      range.end();
      this.job = undefined;
      this.changed();
    }
  }

  private take(view: RichView, range: FollowedRange, asked: Node, words: readonly Op[]): void {
    const { component } = this;
    const { from, to } = range.first;
    if (component.surface === view) {
      const { doc } = view.editor.state;
      if (range.isGone) display_ActionIndicator('The words that the AI has rewritten are no longer there');
      // Somebody may have written among them.
      else view.replaceRange(range.from, range.to, mergeOps(partOf(asked, from, to), words, partOf(doc, range.from, range.to)));
      return;
    }
    // The user has left meanwhile: what was made of the document as it was joins what it is now.
    const before = opsOfTree(asked.toJSON());
    const after = opsOfTree(view.withRange(asked, from, to, words).toJSON());
    component.change('settext', { ops: mergeOps(before, after, component.ops) });
  }
}

/** A part of a text, or of one cell of a table. Words within a line have none of its formats. */
function partOf(doc: Node, from: number, to: number): Op[] {
  const start = doc.resolve(from);
  let depth = start.sharedDepth(to);
  const isInLine = start.node(depth).isTextblock;
  while (!isInLine && !/^(?:doc|tableCell|tableHeader)$/.test(start.node(depth).type.name)) depth--;
  const { content } = start
    .node(depth)
    .cut(from - start.start(depth), to - start.start(depth))
    .toJSON();
  return opsOfTree({ type: 'doc', content: isInLine ? [{ type: 'paragraph', content }] : content });
}

/** A part of a text while others and the user write around it. */
class FollowedRange {
  readonly first: { readonly from: number; readonly to: number };
  /** Something else has taken its place. */
  isGone = false;

  constructor(
    private readonly view: RichView,
    public from: number,
    public to: number,
  ) {
    this.first = { from, to };
    view.editor.on('transaction', this.follow);
  }

  end(): void {
    this.view.editor.off('transaction', this.follow);
  }

  private readonly follow = ({ transaction }: { transaction: Transaction }): void => {
    const [from, to] = [transaction.mapping.mapResult(this.from, 1), transaction.mapping.mapResult(this.to, -1)];
    this.isGone ||= from.deletedAfter && to.deletedBefore;
    this.from = from.pos;
    this.to = Math.max(from.pos, to.pos);
  };
}
