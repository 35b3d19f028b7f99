/*
 * Leads the user of a new wireframe from an empty page to something drawn, by a choice of page
 * sizes, a one-sentence hint or a tour. Once started, the object is among the followers, so
 * renderNow() runs when something it follows is drawn; that method only decides whether to end or
 * to ask for a redraw. The markup comes from draw(), which picks a panel by the step, the flags
 * and what is on the pages. Ending is final: draw() then returns nothing.
 */
import './first-steps.css';
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { focusCanvas } from '#common/widgets/canvas-focus.ts';
import { pagePresetArray } from '#subjects/files/page-presets.ts';
import { forgetNewWireframe, takeTour } from '#subjects/workspaces/new-wireframe.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { settingsOfPreset } from '../../model/page-presets.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import { type Follower, followers, type Redrawable } from '../../model/render-queue.ts';
import { steps } from './steps.ts';

/**
 * Going through the ids, not the presets, sets the order of the buttons. An id that no preset has
 * adds no button.
 */
const offered = ['phone', 'tablet', 'laptop', 'desktop', 'sizeless'].flatMap((id) => pagePresetArray.filter(({ value }) => value === id));
const firstStep = html`Drag an element onto the page, or press <kbd>R</kbd> and draw a box.`;

/** The panel on the empty page of a new wireframe, and the tour. Both follow what is drawn. */
export class FirstSteps implements Follower {
  /** The step of the tour; -1 while there is none. */
  private step = -1;
  /**
   * Set by a choice made here, so that draw() goes on to the hint whatever isPageSized says.
   */
  private hasSize = false;
  /** The tour has led here, and the page is to have the size of a phone once it is there. */
  private awaitsPhone = false;
  /**
   * Nothing sets this back, so the panel stays away even when the page is emptied again.
   */
  private isOver = false;

  constructor(private readonly editor: EditorController) {}

  start(): void {
    followers.add(this);
    // The followers are shared, and would otherwise hold this object and its editor after the
    // editor has ended.
    this.editor.lifetime.addEventListener('abort', () => followers.delete(this));
    if (takeTour()) {
      this.step = 0;
      this.awaitsPhone = true;
    }
    // From the page the Tab key leads into the panel on it.
    if (document.activeElement === document.body) focusCanvas(document.body);
    // The page may be there already, and then the tour sets the phone size now. If not,
    // awaitsPhone stays set until a later call finds the page loaded.
    this.renderNow();
    this.editor.redraw();
  }

  /**
   * Read anew at each access, because pages load and components come and go while this follows
   * them.
   */
  get followed(): readonly Redrawable[] {
    const { view, loadedPages } = this.editor;
    return [...(view ? [view] : []), ...loadedPages, ...this.components];
  }

  /**
   * During the tour a drawn component does not end anything; only outside it, at step -1, does
   * hasBegun do so. The redraw has a condition because the view is itself followed: asking each
   * time would bring on the next call without end. One request suffices, as tour() then moves past
   * the finished step.
   */
  renderNow(): void {
    if (this.awaitsPhone && this.editor.pageloaded) this.choose('phone');
    if (this.step < 0 && this.hasBegun) this.end();
    else if (this.isStepDone) this.editor.redraw();
  }

  /**
   * The tour is asked about before isEditing, since one of its steps is done in play mode.
   */
  draw(): unknown {
    if (this.isOver) return nothing;
    if (this.step >= 0) return this.tour();
    if (this.hasBegun || !this.editor.isEditing) return nothing;
    return this.hasSize || this.editor.isPageSized ? this.hint() : this.sizes();
  }

  /** Something is drawn: from now on the wireframe is like any other. */
  private get hasBegun(): boolean {
    // A new wireframe has one page, so a second one counts as a beginning too, even with nothing
    // drawn.
    return this.components.length > 0 || QZ_PagePool.getPages().size() > 1;
  }

  private get isStepDone(): boolean {
    // False for step -1, which has no entry, and for the last step, which has no isDone. The
    // latter stops the loop in tour().
    return steps[this.step]?.isDone?.(this.editor, this.components) ?? false;
  }

  private get components(): QZ_Component[] {
    return this.editor.loadedPages.flatMap(({ childComponents }) => childComponents.data);
  }

  private end(): void {
    this.isOver = true;
    followers.delete(this);
    forgetNewWireframe();
    this.editor.redraw();
  }

  private choose(size: string): void {
    const { editor } = this;
    // Cleared before the project changes, so that a renderNow() that follows from the change does
    // not choose the size again.
    this.awaitsPhone = false;
    this.hasSize = true;
    editor.editManager.setProjectSize(settingsOfPreset(size));
    editor.zoomFit();
    focusCanvas(editor.canvas.holder);
    editor.redraw();
  }

  private sizes(): unknown {
    // The little shape is the preset at a thirtieth of its size: 1200 × 900 becomes 40 × 30
    // pixels. A preset without a width gets no fixed shape and is offered as any size.
    const size = ({ value, text, width, height }: (typeof pagePresetArray)[number]) => {
      const shape = width ? `width: ${Math.round(width / 30)}px; height: ${Math.round(height / 30)}px` : '';
      return html`<button class="first-size" @click=${() => this.choose(value)}>
        <span><i class=${width ? '' : 'is-open'} style=${shape}></i></span><b>${width ? text : 'Any size'}</b>
        <small>${width ? `${width} × ${height}` : 'Grows'}</small>
      </button>`;
    };
    return html`<section class="first-steps" aria-label="First steps">
      <div class="qz-line">
        <h2 class="qz-heading qz-grow">What are you drawing?</h2>
        <button class="qz-tool is-small" aria-label="Close" @click=${() => this.end()}>${icon('x')}</button>
      </div>
      <div class="first-sizes">${offered.map(size)}</div>
      <div class="qz-line"><p class="qz-quiet qz-grow">${firstStep}</p>${this.tourButton()}</div>
    </section>`;
  }

  /** The first step, in a small box that leaves the page to the drawing. */
  private hint(): unknown {
    return html`<section class="qz-float first-tour" aria-label="First steps">
      <div class="qz-line">
        <h2 class="qz-heading qz-grow">Your first step</h2>
        <button class="qz-tool is-small" aria-label="Close" @click=${() => this.end()}>${icon('x')}</button>
      </div>
      <p>${firstStep}</p>
      ${this.tourButton()}
    </section>`;
  }

  private tourButton(): unknown {
    // Unlike start() with a tour, this leaves awaitsPhone alone, so the page keeps the size it
    // has.
    const begin = () => {
      this.step = 0;
      this.editor.redraw();
    };
    return html`<button class="qz-btn" @click=${begin}>${icon('route')}Show me how</button>`;
  }

  /**
   * Moves the step on while drawing. If the page already holds a component with interactions and
   * nothing plays, the first three steps are done at once and the box shows 4 of 5.
   */
  private tour(): unknown {
    // One who is ahead of it skips steps.
    while (this.isStepDone) this.step++;
    const step = steps[this.step];
    if (!step) return nothing;
    const isLast = this.step === steps.length - 1;
    return html`<section class="qz-float first-tour" aria-label="Tour">
      <div class="qz-line">
        <span class="qz-quiet qz-grow">${this.step + 1} of ${steps.length}</span>
        <button class="qz-tool is-small" aria-label="End the tour" @click=${() => this.end()}>${icon('x')}</button>
      </div>
      <div aria-live="polite"><h2 class="qz-heading">${step.title}</h2><p>${step.text}</p></div>
      ${isLast ? html`<button class="qz-btn is-main" @click=${() => this.end()}>Done</button>` : nothing}
    </section>`;
  }
}

declare global {
  interface QZ_Main {
    firstSteps?: FirstSteps;
  }
}
