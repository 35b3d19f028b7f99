import { html } from 'lit';
import { tellProblem } from '#common/problems.ts';
import { textArea } from '#common/widgets/controls.ts';
import { busyLine } from '#common/widgets/progress.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { SettingsPart } from '../base/SettingsPart.ts';

interface Job {
  /** What the user reads meanwhile. */
  readonly doing: string;
  readonly ending: AbortController;
}

/** What the AI is doing, by the part that has asked and the component that it is about: it goes on while others are selected. */
const jobs = new Map<string, Job>();

/** A part in which one tells the AI what to do, and waits for it. */
export abstract class AskingSettings<Group extends object = object> extends SettingsPart<Group> {
  override readonly isAction = true;
  private words = '';

  /** The first of those that the AI is asked about. */
  protected abstract get subject(): QZ_Component | undefined;

  /** The field for the words, and what can be done with them. */
  protected abstract asking(): unknown[];

  override controls() {
    // Of thousands that are selected, the first is not found at once.
    const job = jobs.size > 0 ? jobs.get(this.key) : undefined;
    if (!job) return this.asking();
    return [
      html`<div class="is-wide">${busyLine(job.doing)}</div>`,
      html`<button class="qz-btn is-wide" @click=${() => job.ending.abort()}>Cancel</button>`,
    ];
  }

  private get key(): string {
    return `${this.title} ${this.subject?.eid}`;
  }

  /** What the user has written. */
  protected get prompt(): string {
    return this.words.trim();
  }

  protected promptField(label: string, id?: string): unknown {
    const write = (words: string) => {
      this.words = words;
    };
    return textArea(label, { value: this.words, write, preview: write }, { width: 'wide', ...(id && { id }) });
  }

  /** The words stay when it fails. */
  protected async work(doing: string, ask: (signal: AbortSignal) => Promise<unknown> | undefined): Promise<void> {
    const { key, prompt } = this;
    const ending = new AbortController();
    jobs.set(key, { doing, ending });
    this.renderNow();
    try {
      await ask(ending.signal);
      if (this.prompt === prompt) this.words = '';
    } catch (error) {
      if (!ending.signal.aborted) tellProblem(error);
    }
    jobs.delete(key);
    this.renderNow();
  }
}
