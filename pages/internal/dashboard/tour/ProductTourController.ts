/*
 * Offers a guided tour in a dialog and, when the user agrees, leads them from step to step,
 * marking the element each step is about. openTourModal turns the answer into a drawing tour, the
 * step tour or a stored refusal. The step tour keeps one modal box and one marked target at a
 * time: showStep redraws the box for each move, and closeTour clears both. Outcomes are merged
 * into tourPreference and stored as JSON.
 */
import './tour.css';
import { html, nothing, render, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { QZ_AtelionManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { openDialog } from '#common/widgets/dialog.ts';
import { type Tour, type TourStep, tourData } from './tours.ts';

/** Walks the user through the page, and only when they ask for it. */
export class ProductTourController {
  /** The last that was begun. @public */
  currentTour?: Tour;
  /** What became of each tour, by its id. */
  tourPreference: Record<string, 'skipped' | 'completed'> = {};

  private box?: HTMLDialogElement;
  private target?: HTMLElement | null;

  constructor(
    private readonly main: { readonly OFFLINE: boolean; startDrawingTour(): unknown },
    private readonly tours = tourData,
  ) {}

  /**
   * An unknown id ends here silently, as does being offline. With skipModal the offer is left out
   * and the first step shows at once.
   */
  async openTourModal(tourId: string, skipModal = false): Promise<void> {
    const tour = this.tours[tourId];
    if (!tour || this.main.OFFLINE) return;
    const answer = skipModal ? 'start' : await offer(tour);
    if (answer === 'draw') this.main.startDrawingTour();
    if (answer === 'start') this.initProductTour(tour);
    if (answer === 'skip') await this.record(tourId, 'skipped');
  }

  /**
   * Works with nothing open too, so initProductTour can call it before each start. It records
   * nothing: a tour ended by Escape or the x has no outcome.
   */
  closeTour(): void {
    this.target?.classList.remove('tour-target');
    this.box?.close();
    this.box?.remove();
    this.box = this.target = undefined;
  }

  async getTourPreference(): Promise<void> {
    const stored = await QZ_AtelionManager.getProducttourPreference(QZ_UserSession.getUser());
    if (stored) this.tourPreference = JSON.parse(stored);
  }

  /** A step whose target is not on the page is left out. */
  private initProductTour(tour: Tour): void {
    this.closeTour();
    this.currentTour = tour;
    // Filtered once, before the first step, so that the count is right: with six steps and one
    // target missing, the box reads 1 of 5.
    const steps = tour.steps.filter(({ target }) => document.querySelector(target));
    if (steps.length === 0) return;
    const box = Object.assign(document.createElement('dialog'), { className: 'tour', ariaLabel: 'Tour' });
    // Escape alone would close the dialog but leave its element and the marked target behind.
    box.addEventListener('cancel', () => this.closeTour());
    this.box = document.body.appendChild(box);
    this.showStep(tour, steps, 0);
    box.showModal();
  }

  private showStep(tour: Tour, steps: TourStep[], index: number): void {
    const { box } = this;
    const step = steps[index];
    if (!box || !step) return;
    this.target?.classList.remove('tour-target');
    this.target = document.querySelector<HTMLElement>(step.target);
    this.target?.classList.add('tour-target');
    if (step.targetScrollDiv) this.target?.scrollIntoView({ block: 'center' });
    const isLast = index === steps.length - 1;
    const go = (by: number) => this.showStep(tour, steps, index + by);
    const complete = () => {
      this.closeTour();
      void this.record(tour.id, 'completed');
    };
    // Moves past either end find no step and return: on step 0, ArrowLeft asks for -1 and the box
    // stays as it is. Other keys give 0 and redraw the same step.
    box.onkeydown = ({ key }) => go({ ArrowLeft: -1, ArrowRight: 1 }[key] ?? 0);
    render(
      html`<div class="tour-light"></div>
        <section class="tour-step is-${step.position}">
          <div aria-live="polite"><h2 class="qz-heading">${step.title}</h2><p>${step.text}</p></div>
          <div class="qz-line">
            <span class="qz-quiet qz-grow">${index + 1} of ${steps.length}</span>
            ${index > 0 ? html`<button class="qz-btn" @click=${() => go(-1)}>Back</button>` : nothing}
            <button class="qz-btn is-main" autofocus @click=${isLast ? complete : () => go(1)}>${isLast ? 'Done' : 'Next'}</button>
          </div>
          <button class="qz-tool is-small" aria-label="End the tour" @click=${() => this.closeTour()}>${icon('x')}</button>
        </section>`,
      box,
    );
    // Going back to the first step removes the Back button that had focus; without this line the
    // focus would stay outside the box.
    if (!box.contains(document.activeElement)) box.querySelector<HTMLElement>('[autofocus]')?.focus();
  }

  /** Nothing depends on it, so a failure goes untold. */
  private async record(tourId: string, outcome: 'skipped' | 'completed'): Promise<void> {
    // Read again first, so that outcomes stored meanwhile are kept when the whole record is
    // written back. If reading fails, the copy in memory is used.
    await this.getTourPreference().catch(() => {});
    this.tourPreference = { ...this.tourPreference, [tourId]: outcome };
    await QZ_AtelionManager.updateProducttourPreference(QZ_UserSession.getUser(), JSON.stringify(this.tourPreference)).catch(() => {});
  }
}

const offer = ({ modal }: Tour) =>
  openDialog<'draw' | 'start' | 'skip'>({
    title: modal.title,
    width: 400,
    body: (): TemplateResult => html`<p class="qz-quiet">${modal.description}</p>`,
    footer: (dialog) => html`<button class="qz-btn is-large" @click=${() => dialog.close('skip')}>Skip</button>
      <button class="qz-btn is-large" @click=${() => dialog.close('start')}>Look around here</button>
      <button class="qz-btn is-main is-large" autofocus @click=${() => dialog.close('draw')}>Draw a screen</button>`,
  });
