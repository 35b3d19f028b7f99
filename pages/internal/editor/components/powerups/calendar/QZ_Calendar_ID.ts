/*
 * Keeps the events and settings of a calendar in one encoded text property, with the theme and the
 * view as properties beside it. The calendar is shown in a frame: what the frame asks for arrives
 * in `commands`, and the component's own state goes out through `initFields`, `ownState` and
 * `post`. The two classes at the end offer the same view, theme and colour choices as a panel and
 * as a toolbar. Both set a theme through `chooseTheme`, so that picked colours give way in either
 * case.
 */
import {
  type Calendar,
  type CalendarEvent,
  type CalendarProtocol,
  type CalendarTheme,
  type CalendarView,
  calendarNames,
  calendarThemes,
  calendarViews,
  readCalendar,
} from '../../../../../../contract/powerups/calendar.ts';
import { encodeDocument, type Handlers } from '../../../../../../contract/powerups/frame.ts';
import { calendarColors } from '../../../../common/powerups/calendar/colors.ts';
import { datedEvents } from '../../../../common/powerups/calendar/events.ts';
import { QZ_Global } from '../../../../common/QZ_Global.ts';
import { weekStartsOn } from '../../../../common/widgets/fields/calendar.ts';
import { choiceItems, dropDown } from '../../../../common/widgets/fields/choices.ts';
import { QZ_ChangeManager } from '../../../model/QZ_ChangeManager.ts';
import { withProperties } from '../../base/kind.ts';
import { colorRows, colorTools, menuTool, PowerUpPanel, PowerUpToolbar, pageColor } from '../base/PowerUpToolbar.ts';
import { signedInMember } from '../base/project.ts';
import { Planning } from '../framed/Planning.ts';
import { powerUpFont } from '../framed/PowerUp.ts';
import type { EventDialog } from './EventDialog.ts';

/**
 * The `hour` option is needed: without it the resolved options carry no `hour12`, and every region
 * would get '24h'. American English gives '12h', German '24h'.
 */
const timeFormat = new Intl.DateTimeFormat(undefined, { hour: 'numeric' }).resolvedOptions().hour12 ? '12h' : '24h';

/** A new calendar has the week and the clock of its maker's region. */
const calendar = {
  calendarData: encodeDocument({ events: [], settings: { weekStartsOn, timeFormat, startFrom: 'today' } }),
  calendarTheme: 'default' as CalendarTheme,
  calendarView: 'month' as CalendarView,
  autoSize: false,
  esize: { width: 880, height: 660 },
};

/** Events by month, week, day and year, or as an agenda. */
export class QZ_Calendar_ID extends withProperties(Planning<CalendarProtocol, Calendar, CalendarEvent>, calendar, powerUpFont()) {
  override readonly kindTitle = 'Calendar';
  readonly kindIcon = 'calendar';
  readonly frameNames = calendarNames;
  readonly mergedTexts = ['calendarData'] as const;
  override readonly mergedSets = ['attendees'];
  readonly generating = { noun: 'Calendar', subject: 'calendar', aitype: 'gencalendar', mainList: 'events' };
  private eventDialog: EventDialog | undefined;

  protected readonly commands: Handlers<CalendarProtocol['up']> = {
    viewchange: ({ view }) => {
      // The name comes from the frame, so only own keys of `calendarViews` count, and 'toString'
      // is turned away. A report of the view that is already stored makes no edit.
      if (!view || view === this.calendarView || !Object.hasOwn(calendarViews, view) || this.isReadonly) return;
      QZ_ChangeManager.edit([this], () => Object.assign(this, { calendarView: view }));
    },
    openeventmodal: (request) => this.openEventEditDialog(request),
    icalsyncrequested: () => this.showICalSyncDialog(),
  };

  protected read(value: unknown): Calendar {
    return readCalendar(value);
  }

  protected initFields() {
    return { calendarTheme: this.calendarTheme, calendarView: this.calendarView, currentUserId: signedInMember().email };
  }

  /**
   * Theme and view are not part of the document, so they go out as messages of their own, each
   * under its name.
   */
  protected override ownState() {
    return { settheme: { theme: this.calendarTheme }, setview: { view: this.calendarView } };
  }

  protected itemsOf({ events }: Calendar) {
    return datedEvents(events).map(({ event }) => ({ item: event }));
  }

  /** The AI's answer leaves the address of the feed as it is. */
  override storeDocument(document: Calendar, cmd?: 'loaddata' | 'loadaidata'): void {
    // The present address wins even when there is none: the answer's own `icalUrl` is then
    // overwritten with undefined. Any other document is passed on with the address it brings.
    super.storeDocument(cmd === 'loadaidata' ? { ...document, icalUrl: this.document?.icalUrl } : document, cmd);
  }

  async openEventEditDialog({ event, isNew }: CalendarProtocol['up']['openeventmodal']): Promise<void> {
    const { EventDialog } = await import('./EventDialog.ts');
    // Nothing is awaited between this check and the assignment, so two requests that wait for the
    // import together still share one dialog.
    this.eventDialog ??= new EventDialog(this);
    // A readonly calendar opens the dialog as well, but never for a new event.
    await this.eventDialog.show(event, isNew && !this.isReadonly);
  }

  async showICalSyncDialog(): Promise<void> {
    if (this.isReadonly) return;
    const { showICalSyncDialog } = await import('./sync-feed.ts');
    // The callback only posts the address and the events; this method stores neither of them.
    await showICalSyncDialog(this.document?.icalUrl ?? '', (url, events) => this.post('syncical', { url, events }));
  }

  get exports(): Record<string, () => unknown> {
    const formats = Object.entries({ 'iCalendar (ICS)': 'ics', CSV: 'csv', JSON: 'json' });
    return Object.fromEntries(formats.map(([label, format]) => [label, () => this.exportCalendar(format)]));
  }

  exportCalendar(format: string): Promise<void> {
    // The modules for ICS and CSV are loaded when their format is first asked for. `format` has to
    // be one of these keys. JSON holds the events alone, without settings or feed address.
    const writers = {
      ics: async ({ events }: Calendar) => (await import('./write-ics.ts')).generateICS(events, new URL(QZ_Global.getAppDomain()).hostname),
      csv: async ({ events }: Calendar) => (await import('./write-csv.ts')).generateCSV(events),
      json: ({ events }: Calendar) => JSON.stringify(events, null, 2),
    };
    return this.exportAs(format, writers, 'No events to export');
  }

  /** Inside an edit. Colours that were picked before would hide the theme. */
  chooseTheme(theme: CalendarTheme): void {
    const { document } = this;
    // Takes the two colours out and keeps the other settings, such as `weekStartsOn`. Without a
    // document there are no settings, and only the theme changes.
    const { bgColor, fontColor, ...settings } = document?.settings ?? {};
    this.calendarTheme = theme;
    // Encoded again only if a colour was really set, so that a mere change of theme leaves the
    // text of the document untouched.
    if (bgColor || fontColor) this.calendarData = encodeDocument({ ...document, settings });
  }
}

/**
 * Shows the colours that result from theme and settings together. A pick is posted to that one
 * calendar and not written to `calendarData` here. Without a calendar, or before its document is
 * there, the list is empty.
 */
function colorsOf(calendar: QZ_Calendar_ID | undefined) {
  if (!calendar?.document) return [];
  const { bgColor, fontColor } = calendarColors(calendar.calendarTheme, calendar.document.settings);
  return [
    ['Background', 'background', pageColor(bgColor, (color) => calendar.post('setcomponentbgcolor', { color }))],
    ['Text', 'letter-t', pageColor(fontColor, (color) => calendar.post('setcomponentfontcolor', { color }))],
  ] as const;
}

export class QZ_Calendar_IDSettings extends PowerUpPanel<QZ_Calendar_ID> {
  override controls() {
    // Replaces the plain write of the property, which would set the theme and leave the picked
    // colours in place.
    const chooseTheme = (theme: CalendarTheme) => this.edit((calendar) => calendar.chooseTheme(theme));
    return [
      dropDown('View', this.property('calendarView'), calendarViews),
      dropDown('Theme', { ...this.property('calendarTheme'), write: chooseTheme }, calendarThemes),
      colorRows(colorsOf(this.components[0])),
    ];
  }
}

/**
 * The choices are written out separately from those of the panel, so one that is added there has
 * to be added here too.
 */
export class QZ_Calendar_IDQuickSettings extends PowerUpToolbar<QZ_Calendar_ID> {
  override controls() {
    const chooseTheme = (theme: CalendarTheme) => this.edit((calendar) => calendar.chooseTheme(theme));
    return [
      menuTool('View', 'calendar', choiceItems(this.property('calendarView'), calendarViews)),
      menuTool('Theme', 'palette', choiceItems({ ...this.property('calendarTheme'), write: chooseTheme }, calendarThemes)),
      colorTools(colorsOf(this.components[0])),
    ];
  }
}
