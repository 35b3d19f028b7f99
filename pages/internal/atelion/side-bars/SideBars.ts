/*
 * Draws the side bar and hands each of its two names to its own controller. Both controllers are
 * made once and kept, so their state survives closing and switching. `open` starts the loading,
 * while `draw` renders what the controllers hold at that moment.
 */
import { html, type TemplateResult } from 'lit';
import { keyed } from 'lit/directives/keyed.js';
import { icon } from '#common/icons.ts';
import type { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import type { AtelionController } from '../AtelionController.ts';
import { AtelionTrackController } from './AtelionTrackController.ts';
import { activityView } from './activity-view.ts';
import { analyticsView } from './analytics-view.ts';
import { QZ_ActivityController } from './QZ_ActivityController.ts';
import './side-bars.css';

export type SideBarName = 'Activity' | 'Analytics';

/** The bar right of an open workspace. */
export class SideBars {
  readonly activityController: QZ_ActivityController;
  readonly atelionTrackController: AtelionTrackController;

  constructor(private readonly atelion: AtelionController) {
    this.activityController = new QZ_ActivityController(atelion);
    this.atelionTrackController = new AtelionTrackController(() => atelion.main.redraw());
  }

  /**
   * Activity returns early for a workspace it already holds, whereas analytics counts anew at
   * every opening.
   */
  open(name: SideBarName, space: QZ_Atelion): void {
    if (name === 'Activity') this.activityController.openActivityListing(space);
    else void this.atelionTrackController.analyze(space);
  }

  draw(name: SideBarName, space: QZ_Atelion): TemplateResult {
    const close = () => {
      this.atelion.closeSidebarHandler();
      // The focused element goes away with the bar, so focus moves to the button in the page head
      // that carries the same name.
      document.querySelector<HTMLElement>(`.qz-content-head [aria-label="${name}"]`)?.focus();
    };
    const content = name === 'Activity' ? activityView(this.activityController) : analyticsView(space, this.atelionTrackController);
    // Escape closes the bar only while focus is inside it. Keying by workspace id builds fresh
    // elements for another workspace instead of reusing those of the last.
    return html`<aside class="qz-side space-bar" aria-label=${name} @keydown=${({ key }: KeyboardEvent) => key === 'Escape' && close()}>
      <div class="qz-side-head">
        <h2 class="qz-heading qz-grow">${name}</h2>
        <button class="qz-tool" aria-label="Close" @click=${close}>${icon('x')}</button>
      </div>
      ${keyed(space.id, content)}
    </aside>`;
  }
}
