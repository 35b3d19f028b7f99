import { html } from 'lit';
import { dashboardShelves } from '#subjects/personas/dashboard-shelves.ts';
import { Shelves } from '#subjects/personas/Shelves.ts';
import { shelvesView } from '#subjects/personas/shelves-view.ts';
import type { AtelionPage } from '../AtelionPage.ts';
import type { WellContent } from './WorkView.ts';

/** The library of personas: who is picked works on a new board. */
export class PersonaView {
  /** The lists of personas, which stay as they were left for as long as the page is there. */
  readonly shelves: Shelves;

  constructor(private readonly main: AtelionPage) {
    this.shelves = new Shelves(() => main.redraw(), dashboardShelves);
    this.shelves.follow(main.dashboardRtcController);
  }

  openMindcoveConceptBuilderView(): void {
    void this.shelves.renew();
    this.main.redraw();
  }

  draw(): WellContent {
    const { projectController: starts } = this.main.dashboardController;
    const shelves = shelvesView(this.shelves, {
      pick: (persona) => starts.startWithPersona(persona),
      create: (idea) => starts.startWithNewPersona(idea),
    });
    return {
      content: html`<header class="qz-content-head"><h1 class="qz-title">Rozuduv Edidoris</h1><span class="qz-quiet qz-grow">AI colleagues</span></header>
        <div class="qz-content-section personas-page">${shelves}</div>`,
    };
  }
}
