/*
 * Draws the frame of the chart: the title bar, the header of dates, the list of groups and the
 * area of bars, in one scrolling element. The sizes that layOut works out reach the styles as
 * custom properties, and the same shown groups go to both the list and the bars, so that their
 * rows agree. Clicks that bubble up to the frame clear the selection, and pulling the list's edge
 * previews a width before storing it.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import { icon } from '#common/icons.ts';
import { colorOr } from '#common/utils/colours.ts';
import { choice } from '#common/widgets/fields/choices.ts';
import type { GanttChart, GanttSettings } from '#contract/powerups/gantt.ts';
import { followPull } from '../base/pulling.ts';
import { drawGroup } from './draw-group.ts';
import type { QZ_GanttChart_ID } from './QZ_GanttChart_ID.ts';

/** A list of tasks beside a scale of days. They scroll as one, under a header that stays. */
export function drawChart(gantt: QZ_GanttChart_ID, chart: GanttChart): TemplateResult {
  const { view, isReadonly } = gantt;
  // This must come first: it replaces the view's scale, sizes and drawn area, which the lines
  // below and drawGroup read.
  const groups = view.layOut(chart);
  const { scale, listWidth, rowHeight } = view;
  const sizes = `--list: ${listWidth}px; --scale: ${scale.totalWidth}px; --row: ${rowHeight}px`;
  const add = html`<button class="gantt-row gantt-add" @click=${() => gantt.addGroup()}>${icon('plus')}Add group</button>`;
  // The same edge is placed twice below, in the corner and along the list, so either can be
  // pulled.
  const edge = isReadonly ? nothing : html`<i class="gantt-edge" @pointerdown=${(press: PointerEvent) => pullEdge(gantt, press)}></i>`;
  return html`<div class="gantt ${isReadonly ? 'is-readonly' : ''}" data-theme=${chart.settings.theme === 'dark' ? 'dark' : 'light'} style="${sizes}; ${colorsOf(chart.settings)}"
    @click=${({ target }: Event) => deselect(gantt, target as Element)}>
    ${drawHead(gantt, chart.settings)}
    <div class="gantt-scroll qz-scroll" @scroll=${view.follow}>
      <div class="gantt-corner"><span>Task</span><span>Start</span><span>End</span><span>Assignee</span>${edge}</div>
      <div class="gantt-dates" data-view=${scale.viewMode} aria-hidden="true">${scale.drawHeader(...view.days)}</div>
      <div class="gantt-list">
        <div class="gantt-groups">
          ${repeat(
            groups,
            ({ group }) => group.id,
            (group) => drawGroup(gantt, group),
          )}
        </div>
        ${isReadonly ? nothing : add}${edge}
      </div>
      <div class="gantt-bars">
        ${scale.drawDays(...view.days)}
        <i class="gantt-today" style="left: ${scale.dateToX(scale.today + 0.5)}px"></i>
        ${gantt.bars.draw(groups)}
      </div>
    </div>
  </div>`;
}

function drawHead(gantt: QZ_GanttChart_ID, { boardTitle }: GanttSettings): TemplateResult {
  const { view, writing, isReadonly, isPicture } = gantt;
  // The fallback is only shown; the stored title stays empty until someone writes one.
  const shown = boardTitle || 'Gantt Chart';
  const write = (boardTitle: string) => gantt.change('setboardtitle', { boardTitle });
  const mode = { value: view.scale.viewMode, write: gantt.setViewMode };
  const add = html`<button class="qz-btn" @click=${() => gantt.addGroup()}>${icon('plus')}Group</button>`;
  const controls = html`<button class="qz-btn is-plain" @click=${() => view.scrollToDay(view.scale.today)}>Today</button>
    ${choice('Scale', mode, { day: 'Day', week: 'Week', month: 'Month' })}${gantt.search.field()}${isReadonly ? nothing : add}`;
  return html`<header class="powerup-head">
    ${writing.title('board', { label: 'Chart title', text: shown, whenEmpty: 'Gantt Chart', write }, shown, 2)}${isPicture ? nothing : controls}
  </header>`;
}

/** Older charts have colours of their own in place of a theme. */
function colorsOf({ theme, backgroundColor, fontColor }: GanttSettings): string {
  // With a theme set, both conditions are false and the sheet's own colours apply.
  const [paper, ink] = [colorOr(!theme && backgroundColor, 'var(--qz-sheet)'), colorOr(!theme && fontColor, 'var(--qz-text)')];
  return `--paper: ${paper}; color: ${ink}`;
}

function deselect(gantt: QZ_GanttChart_ID, pressed: Element): void {
  // The two checks are independent: pressing a task keeps it and clears the group, pressing a
  // group's header does the reverse, and pressing elsewhere clears both.
  if (!pressed.closest('.gantt-task, .gantt-bar')) gantt.selectTask('');
  if (!pressed.closest('.gantt-group > header')) gantt.selectGroup('');
}

function pullEdge(gantt: QZ_GanttChart_ID, press: PointerEvent): void {
  // Fixed at the press, as the preview may change the view's width during the pull. From 300, an x
  // of 40 gives 340 on each move, not a growing sum.
  const first = gantt.view.listWidth;
  let width = first;
  followPull(gantt, press, () => ({
    cursor: 'col-resize',
    move: ({ x }) => {
      width = first + x;
      gantt.preview('setlistwidth', { width });
    },
    // Moves are only previewed; a kept pull stores the last width as one change, and any other
    // drops the preview.
    end: (isKept) => (isKept ? gantt.change('setlistwidth', { width }) : gantt.endPreview()),
  }));
}
