/*
 * Draws the dashboard as one lit template and redraws it whole on each renderNow, which the
 * constructor calls once itself. Offline, both side parts are left out and the work view stays.
 */
import { html, nothing, render } from 'lit';
import { SpaceSide } from '#atelion/view/SpaceSide.ts';
import { WorkView } from '#atelion/view/WorkView.ts';
import type { QZ_Main } from '../QZ_Main.ts';
import { dashboardTopBar } from './dashboard-top-bar.ts';
import { sideFoot } from './side-foot.ts';

/** Everything that the window shows, drawn from the state of the main object. */
export class DashboardWindow {
  private readonly side: SpaceSide;
  private readonly work: WorkView;

  constructor(
    readonly main: QZ_Main,
    readonly element: HTMLElement,
  ) {
    this.side = new SpaceSide(main);
    this.work = new WorkView(main);
    main.view = this;
    this.renderNow();
  }

  renderNow(): void {
    const { main, side, work } = this;
    const left = main.OFFLINE ? nothing : side.draw(sideFoot(main));
    const right = main.OFFLINE ? nothing : main.atelionController.drawSideBar();
    render(html`<div class="qz-window">${dashboardTopBar(main)}${left}${work.draw()}${right}</div>`, this.element);
    // These run after render, when the elements of this drawing exist.
    side.afterDraw();
    work.afterDraw();
  }
}
