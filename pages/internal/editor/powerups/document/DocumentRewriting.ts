import type { Node, ResolvedPos } from '@tiptap/pm/model';
import type { Selection, Transaction } from '@tiptap/pm/state';
import { tellProblem } from '#common/problems.ts';
import { requireAI } from '#common/utils/ai.ts';
import { mergeOps } from '#common/utils/merge-ops.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { alert } from '#common/widgets/questions.ts';
import type { Op } from '#contract/powerups/rich-text.ts';
import { aiSource } from '../../components/base/ai-source.ts';
import { opsOfTree } from './additions.ts';
import { markdownForModel, withNewWords } from './new-words.ts';
import type { QZ_Document_ID } from './QZ_Document_ID.ts';
import type { RichView } from './RichView.ts';

/** What the AI can do to selected words. */
export const rewrites = { rephrase: 'Rephrase', makelonger: 'Make longer', makeshorter: 'Make shorter' } as const;

export const rewritingTones = {
  nostyle: 'No tone',
  friendly: 'Friendly',
  professional: 'Professional',
  confident: 'Confident',
  casual: 'Casual',
  straightforward: 'Straightforward',
} as const;

/** Has the AI rewrite a part of a document. The answer takes the place of that part, wherever it stands by then. */
export class DocumentRewriting {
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
    if (!doc.textBetween(selection.from, selection.to, ' ').trim()) {
      await alert('No text is selected');
      return;
    }
    const source = aiSource();
    if (this.isBusy || !source || !requireAI()) return;
    const job = new AbortController();
    this.job = job;
    this.changed();
    const { from, to, before } = selectedPart(selection, doc);
    const range = new FollowedRange(view, from, to);
    view.editor.view.focus();
    try {
      source.checkCredits();
      const data = {
        prompt: '',
        genTextType: kind,
        existingText: markdownForModel(before),
        aitone: component.document?.aitone ?? 'nostyle',
      };
      const answer = await source.askAI('aitool', { aitype: 'gentext', data }, 'aitool:gentext', job.signal);
      const text = String(answer.data?.generatedtext ?? '').trim();
      if (text) this.take(view, range, doc, (ops) => mergeOps(before, withNewWords(text, before), ops));
    } catch (error) {
      if (!job.signal.aborted) tellProblem(error);
    } finally {
      range.end();
      this.job = undefined;
      this.changed();
    }
  }

  /** Somebody may have written among the words meanwhile: `change` joins the new ones with what is there. */
  private take(view: RichView, range: FollowedRange, asked: Node, change: (ops: readonly Op[]) => Op[]): void {
    const { component } = this;
    if (component.surface === view) {
      const { from, to, isGone } = range;
      if (isGone) display_ActionIndicator('The words that the AI has rewritten are no longer there');
      else view.replaceRange(from, to, change(partOf(view.editor.state.doc, from, to)));
      return;
    }
    // The user has left meanwhile: what was made of the document as it was joins what it is now.
    const { from, to } = range.first;
    const before = opsOfTree(asked.toJSON());
    const after = opsOfTree(view.withRange(asked, from, to, change(partOf(asked, from, to))).toJSON());
    component.change('settext', { ops: mergeOps(before, after, component.ops) });
  }
}

/** Selected cells are changed in their table as a whole. */
function selectedPart(selection: Selection, doc: Node): { from: number; to: number; before: Op[] } {
  const { from, to } = selection;
  if (!('$anchorCell' in selection)) return { from, to, before: partOf(doc, from, to) };
  const cell = selection.$anchorCell as ResolvedPos;
  const table = cell.node(-1);
  const { content } = selection.content();
  const cells = table.copy(content.firstChild?.type === table.type ? content.firstChild.content : content);
  const start = cell.before(-1);
  return { from: start, to: start + table.nodeSize, before: opsOfTree({ type: 'doc', content: [cells.toJSON()] }) };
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
