import type { Node } from '@tiptap/pm/model';
import type { Transaction } from '@tiptap/pm/state';
import { tellProblem } from '../../../../common/problems.ts';
import { requireAI } from '../../../../common/utils/ai.ts';
import { mergeOps } from '../../../../common/utils/merge-ops.ts';
import { display_ActionIndicator } from '../../../../common/utils/notices.ts';
import { alert } from '../../../../common/widgets/questions.ts';
import { markdownToHTML } from '../markdown/to-html.ts';
import { opsOfTree } from './additions.ts';
import type { QZ_Document_ID } from './QZ_Document_ID.ts';
import type { RichView } from './RichView.ts';
import { toMarkdown } from './to-markdown.ts';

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
    view.editor.view.focus();
    try {
      rtc.checkCredits();
      const isInLine = selection.$from.sameParent(selection.$to);
      const existingText = isInLine ? doc.textBetween(from, to, ' ') : toMarkdown(opsOfTree(doc.cut(from, to).toJSON()));
      const data = { prompt: '', genTextType: kind, existingText, aitone: component.document?.aitone ?? 'nostyle' };
      const answer = await rtc.askAI('aitool', { aitype: 'gentext', data }, 'aitool:gentext', job.signal);
      const text = String(answer.data?.generatedtext ?? '').trim();
      if (text) this.take(view, range, doc, markdownToHTML(text));
    } catch (error) {
      if (!job.signal.aborted) tellProblem(error);
    } finally {
      range.end();
      this.job = undefined;
      this.changed();
    }
  }

  private take(view: RichView, range: FollowedRange, asked: Node, markup: string): void {
    const { component } = this;
    if (component.surface === view) {
      if (range.isGone) display_ActionIndicator('The words that the AI has rewritten are no longer there');
      else view.replaceRange(range.from, range.to, markup);
      return;
    }
    // The user has left meanwhile: what was made of the document as it was joins what it is now.
    const { from, to } = range.first;
    const before = opsOfTree(asked.toJSON());
    const after = opsOfTree(view.withRange(asked, from, to, markup).toJSON());
    component.change('settext', { ops: mergeOps(before, after, component.ops) });
  }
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
