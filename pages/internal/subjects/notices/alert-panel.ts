/*
 * Draws the bell with its unread count and, on a click, a popover that lists the alerts. The
 * alerts themselves live in the SharingAlerts that is passed in; kept here are one redraw hook for
 * the module and a set of new ids for each opened panel. Drawing the bell runs the hook, so an
 * open panel follows every redraw of the bell and then has the alerts marked as read.
 */
import { html, nothing, render, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { formatAgo } from '#common/records/dates.ts';
import type { QZ_LogShared } from '#common/records/logs.ts';
import { rows } from '#common/templates.ts';
import { avatar } from '#common/widgets/avatar.ts';
import { closePopovers, openPopover } from '#common/widgets/popover.ts';
import type { SharingAlerts } from './SharingAlerts.ts';

/** Draws the open panel again. */
let redrawPanel: (() => void) | undefined;

/** The bell with the number of unread alerts. An open panel is drawn with it. */
export function alertButton(alerts: SharingAlerts, most = 99): TemplateResult {
  const { unreadItems: unread } = alerts;
  redrawPanel?.();
  const open = ({ currentTarget }: Event) => openAlertPanel(currentTarget as HTMLElement, alerts);
  // With the default limit 99 shows as "99" and 100 as "99+". At 0 both the bubble and the
  // description are left out.
  return html`<button class="qz-tool" aria-label="Notifications" aria-description=${unread ? `${unread} unread` : nothing} aria-haspopup="dialog" @click=${open}>
    ${icon('bell')}${unread ? html`<i class="qz-bubble">${unread > most ? `${most}+` : unread}</i>` : nothing}
  </button>`;
}

function openAlertPanel(bell: HTMLElement, alerts: SharingAlerts): void {
  const element = Object.assign(document.createElement('div'), { className: 'qz-popover qz-alerts', role: 'dialog' });
  element.ariaLabel = 'Notifications';
  // What was new stays marked while the panel is open.
  const unread = new Set<string>();
  // The set only grows, so a dot outlasts the readAll that follows the drawing.
  const draw = () => {
    for (const { id, opened } of alerts.logSharedCollection) if (!opened) unread.add(id);
    render(panel(alerts, unread), element);
  };
  // Has to come before readAll below, which would leave no unopened alert to collect.
  draw();
  const lifetime = openPopover(bell, element);
  // Without a lifetime no panel has opened: the hook stays unset and the alerts stay unread.
  if (!lifetime) return;
  redrawPanel = () => {
    draw();
    // The user looks at what has come since, too. The bell is being drawn now.
    queueMicrotask(() => !lifetime.aborted && alerts.readAll());
  };
  // Otherwise each later drawing of the bell would still render into the closed panel.
  lifetime.addEventListener('abort', () => {
    redrawPanel = undefined;
  });
  alerts.readAll();
}

function panel(alerts: SharingAlerts, unread: Set<string>): TemplateResult {
  const { logSharedCollection: all } = alerts;
  const row = (alert: QZ_LogShared) => {
    // An alert without a name shows its sender's id instead.
    const name = alert.creatorName || alert.creator;
    const open = () => {
      closePopovers();
      void alerts.open(alert);
    };
    return html`<button class="qz-entry" @click=${open}>
      ${avatar({ name, id: alert.creator })}
      <span class="qz-grow">${alert.logMessage}<small>${name}, ${formatAgo(alert.createDate).replace('Just', 'just')}</small></span>
      ${unread.has(alert.id) || !alert.opened ? html`<i class="qz-dot" role="img" aria-label="New"></i>` : nothing}
    </button>`;
  };
  const empty = html`<p class="qz-quiet">Nothing new. What others do in your spaces shows here.</p>`;
  return html`<header class="qz-line">
      <h2 class="qz-heading qz-grow">Notifications</h2>
      ${all.length > 0 ? html`<button class="qz-btn is-plain" @click=${() => alerts.emptyAlerts()}>Clear</button>` : nothing}
    </header>
    <div class="qz-scroll">${all.length > 0 ? rows(all, row) : empty}</div>`;
}
