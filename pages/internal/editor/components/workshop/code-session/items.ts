/*
 * Turns the items of a session into lit templates, choosing the view by the kind of each item.
 * What must outlast a redraw, such as written answers and unfolded details, is kept in the class
 * under the item's id, while the rights of the window are asked for anew whenever they matter.
 * Clicks on a request go out as actions, and its new state comes back with the item. Public
 * windows get neither the input and output of tools nor the names of those who allowed something.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { initials } from '#common/widgets/avatar.ts';
import type { AskItem, PromptItem, ResultItem, Session, SessionItem, TextItem, ToolItem } from '#contract/powerups/code-session/record.ts';
import { AnswerText } from '#subjects/assistant/AnswerText.ts';
import { type InputView, inputView, isBoardTool, isEditTool, shortened, toolName } from './inputs.ts';
import { Questions } from './Questions.ts';
import type { SessionAction } from './SharedSession.ts';

/** The rights that a window has in a session. */
export interface SessionContext {
  readonly readonly: boolean;
  readonly public: boolean;
  readonly canAnswerPermissions: boolean;
}

/**
 * The context is a function and not a value, so a change of rights shows with the next drawing.
 */
interface Showing {
  readonly context: () => SessionContext;
  readonly act: (action: SessionAction) => void;
  readonly redraw: () => void;
}

/** Draws what has happened in a session, one thing after the other. */
export class SessionItems {
  readonly questions: Questions;
  /**
   * One writer for each text, so that a redraw goes on with the same element instead of building a
   * new one.
   */
  private readonly texts = new Map<string, AnswerText>();
  /** What the user has unfolded. */
  private readonly openDetails = new Set<string>();

  constructor(private readonly showing: Showing) {
    this.questions = new Questions(showing);
  }

  /**
   * Each kind returns early, and what is left at the end is shown as an error.
   */
  itemView(item: SessionItem, session: Session): unknown {
    if (item.k === 'sys') return html`<p class="code-line">${item.text}</p>`;
    if (item.k === 'prompt') return promptView(item);
    if (item.k === 'text') return this.textView(item);
    if (item.k === 'tool') return this.toolView(item, session);
    if (item.k === 'ask') return item.kind === 'question' ? this.questions.questionView(item) : this.permissionView(item, session);
    if (item.k === 'result') return html`<p class="code-line">${resultText(item)}</p>`;
    return html`<p class="code-error" role="alert">${icon('alert-circle')}<span>${item.text}</span></p>`;
  }

  private textView({ id, text, live }: TextItem): unknown {
    const answer = this.texts.get(id) ?? new AnswerText(Object.assign(document.createElement('div'), { className: 'qz-reply' }));
    this.texts.set(id, answer);
    // Gets the whole text so far at each drawing, not just what is new.
    answer.write(text);
    return html`<article class="assistant-answer" aria-busy=${live}>${answer.element}</article>`;
  }

  private toolView({ id, name, input, output, summary, ok }: ToolItem, { status }: Session): unknown {
    const isPublic = this.showing.context().public;
    // A step without a result spins only while the session runs, so it does not spin on after the
    // session has stopped.
    const isRunning = ok === null && status === 'running';
    const mark = isRunning ? html`<i class="qz-spinner"></i>` : icon(ok === false ? 'alert-circle' : 'check');
    const row = html`${mark}<span class="qz-grow qz-clip"
        >${toolName(name)}${summary && !isPublic ? html` <span class="qz-quiet">${summary}</span>` : nothing}</span
      >${ok === false ? html`<span class="code-failed">failed</span>` : nothing}`;
    const look = `qz-step ${isRunning ? 'is-busy' : ''} ${ok === false ? 'qzVekaStepFailed' : ''}`;
    // The input of the board's own tools is left out, but their output is shown. In public the
    // list is empty, which also passes the check below and gives a plain row that cannot be
    // unfolded.
    const details = isPublic ? [] : [isBoardTool(name) ? nothing : drawInput(name, input, summary), drawOutput(output)];
    if (details.every((detail) => detail === nothing)) return html`<div class=${look}>${row}</div>`;
    // Notes what the browser has already done, without a redraw. The next drawing reads it, so a
    // running session does not fold the details up again.
    const toggle = ({ currentTarget }: Event) => {
      if ((currentTarget as HTMLDetailsElement).open) this.openDetails.add(id);
      else this.openDetails.delete(id);
    };
    return html`<details class="code-tool" ?open=${this.openDetails.has(id)} @toggle=${toggle}>
      <summary class="is-control ${look}">${row}${icon('chevron-down')}</summary>
      ${details}
    </details>`;
  }

  /** Only the host can answer it, whose machine it is about. */
  permissionView(item: AskItem, { host }: Session): TemplateResult {
    const { readonly: isReadonly, public: isPublic, canAnswerPermissions } = this.showing.context();
    const { reqId, kind, tool, input, summary, description, state } = item;
    const isPlan = kind === 'plan';
    const isBash = tool === 'Bash';
    const title = isPlan
      ? 'Approve this plan?'
      : isEditTool(tool)
        ? 'Allow this edit?'
        : isBash
          ? 'Run this command?'
          : `Allow ${toolName(tool)}?`;
    // An empty text means no such button: a plan, or a tool that neither edits files nor runs
    // commands, can be allowed just this once.
    const forSession = isPlan ? '' : isEditTool(tool) ? 'Allow edits this session' : isBash ? 'Allow this command this session' : '';
    // Returns the click handler, so nothing is sent while drawing. The scope is left out of the
    // action entirely unless it is given.
    const answer = (behavior: 'allow' | 'deny', scope?: 'session') => () =>
      this.showing.act({ a: 'answer', reqId, behavior, ...(scope && { scope }) });
    const isOpen = state === 'open';
    // All three must hold. Otherwise an open request shows whom it waits for, and a settled one
    // what became of it.
    const canAnswer = isOpen && canAnswerPermissions && !isReadonly;
    const about = summary || description;
    // The summary is left out where the input below already says it. For Bash with the command
    // "ls" and the summary "ls", the view reads "$ ls" and no paragraph stands above it.
    const body = isPlan
      ? this.plan(item)
      : html`${saysIt(inputView(tool, input, summary), about) ? nothing : html`<p class="qz-clip">${about}</p>`}${drawInput(tool, input, summary)}`;
    const buttons = html`<div class="code-buttons">
      <button class="qz-btn is-main" @click=${answer('allow')}>${isPlan ? 'Approve' : 'Allow'}</button>
      ${forSession ? html`<button class="qz-btn" @click=${answer('allow', 'session')}>${forSession}</button>` : nothing}
      <button class="qz-btn" @click=${answer('deny')}>${isPlan ? 'Keep planning' : 'Deny'}</button>
    </div>`;
    const waiting = `Waiting for ${host?.name || 'the host'} to ${isPlan ? 'approve this plan' : 'allow this on their machine'}`;
    const line = isOpen
      ? canAnswer
        ? nothing
        : html`<p class="code-line">${waiting}</p>`
      : html`<p class="code-line">${permissionAnswer(item, isPublic)}</p>`;
    return html`<section class="code-ask ${state === 'denied' ? 'is-denied' : ''} ${isOpen ? 'is-open' : ''}" aria-label=${title}>
      <h4>${title}</h4>
      ${isPublic ? nothing : body}${canAnswer ? buttons : line}
    </section>`;
  }

  /**
   * Kept among the texts under the id of the request, so a plan also keeps its element between
   * drawings. A missing plan gives an empty text.
   */
  private plan({ id, input }: AskItem): unknown {
    return this.textView({ id, k: 'text', text: String(input?.plan ?? ''), live: false });
  }
}

function promptView({ by, text, at }: PromptItem): TemplateResult {
  const time = at === undefined ? '' : clock(new Date(at));
  return html`<div class="code-prompt">
    <small><span class="qz-avatar" aria-hidden="true" style="--peer: ${by.color}">${initials(by.name).slice(0, 1)}</span>${by.name}<time>${time}</time></small>
    <p class="qz-said ${text.startsWith('/') ? 'is-command' : ''}">${text}</p>
  </div>`;
}

/**
 * Hours and minutes in the reader's own time zone, each with two digits: five past nine is 09:05.
 */
const clock = (date: Date): string => [date.getHours(), date.getMinutes()].map((part) => String(part).padStart(2, '0')).join(':');

/**
 * An interrupted turn reads as stopped whatever its result says, so this is checked before
 * success.
 */
export function resultText({ ok, interrupted, durationMs }: ResultItem): string {
  if (interrupted) return 'Stopped';
  return ok ? `Done in ${Math.max(1, Math.round(durationMs / 1000))}s` : 'The turn ended with an error';
}

/**
 * Expects a settled request: any state other than stale or denied reads as allowed. Open ones must
 * be sorted out before, as the permission view does.
 */
export function permissionAnswer({ state, kind, by, scope }: AskItem, isPublic: boolean): string {
  if (state === 'stale') return 'No longer needed';
  const who = (!isPublic && by) || 'The host';
  const isPlan = kind === 'plan';
  if (state === 'denied') return `${who} ${isPlan ? 'asked to keep planning' : 'denied this'}`;
  return `${who} ${isPlan ? 'approved the plan' : 'allowed this'}${scope === 'session' ? ' for this session' : ''}`;
}

/** A diff stands below the name of its file, and a command stands there whole. */
const saysIt = (view: InputView | undefined, about: string): boolean =>
  view !== undefined && ('detail' in view ? view.detail === `$ ${about}` : view.lines.length > 0 && view.title === about);

/**
 * Draws nothing both for a missing view and for an edit without lines, so that no empty frame
 * appears and the caller can tell that there is nothing to unfold.
 */
function drawInput(tool: string, input: ToolItem['input'], summary: string): unknown {
  const view = inputView(tool, input, summary);
  if (!view) return nothing;
  if ('detail' in view) return html`<pre class="code-detail">${view.detail}</pre>`;
  if (view.lines.length === 0) return nothing;
  const rows = view.lines.map(({ sign, text }) => html`<span class=${sign === '+' ? 'is-added' : 'is-removed'}>${sign} ${text}\n</span>`);
  return html`<figure class="code-diff"><figcaption class="qz-clip">${view.title}</figcaption><pre>${rows}</pre></figure>`;
}

const drawOutput = (output = ''): unknown => (output ? html`<pre class="code-detail">${shortened(output, 4000)}</pre>` : nothing);
