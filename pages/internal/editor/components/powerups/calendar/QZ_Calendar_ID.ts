import {
  type Calendar,
  type CalendarProtocol,
  type CalendarTheme,
  type CalendarView,
  calendarNames,
  calendarThemes,
  calendarViews,
  readCalendar,
} from '../../../../../../contract/powerups/calendar.ts';
import { encodeDocument, type Handlers } from '../../../../../../contract/powerups/frame.ts';
import type { IconName } from '../../../../common/icons.ts';
import { calendarColors } from '../../../../common/powerups/calendar/colors.ts';
import { QZ_Global } from '../../../../common/QZ_Global.ts';
import { dropDown, toolButton } from '../../../../common/widgets/controls.ts';
import { openMenu } from '../../../../common/widgets/menu.ts';
import { alert } from '../../../../common/widgets/questions.ts';
import { QZ_ChangeManager } from '../../../model/QZ_ChangeManager.ts';
import { colorRow, type Property, withProperties } from '../../base/kind.ts';
import { signedInMember } from '../base/host-fields.ts';
import { powerUpFont } from '../base/PowerUp.ts';
import { colorTool, downloadText, PowerUpPanel, PowerUpToolbar, pageColor } from '../base/PowerUpToolbar.ts';
import { Planning } from '../planning/Planning.ts';
import type { EventDialog } from './EventDialog.ts';

const calendar = {
  calendarData: encodeDocument({ events: [], settings: { weekStartsOn: 0, timeFormat: '12h', startFrom: 'today' } }),
  calendarTheme: 'default' as CalendarTheme,
  calendarView: 'month' as CalendarView,
  autoSize: false,
  esize: { width: 880, height: 660 },
};

/** Events by month, week, day and year, or as an agenda. */
export class QZ_Calendar_ID extends withProperties(Planning<CalendarProtocol, Calendar>, calendar, powerUpFont()) {
  override readonly kindTitle = 'Calendar';
  readonly kindIcon = 'calendar';
  readonly frameNames = calendarNames;
  readonly mergedTexts = ['calendarData'] as const;
  readonly generating = { noun: 'Calendar', subject: 'calendar', aitype: 'gencalendar', mainList: 'events' };
  private eventDialog: EventDialog | undefined;

  protected readonly commands: Handlers<CalendarProtocol['up']> = {
    viewchange: ({ view }) => {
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

  protected override ownState() {
    return { settheme: { theme: this.calendarTheme }, setview: { view: this.calendarView } };
  }

  protected itemsOf({ events }: Calendar) {
    return events.map((item) => ({ item }));
  }

  /** The AI's answer leaves the address of the feed as it is. */
  override storeDocument(document: Calendar, cmd?: 'loaddata' | 'loadaidata'): void {
    super.storeDocument(cmd === 'loadaidata' ? { ...document, icalUrl: this.document?.icalUrl } : document, cmd);
  }

  async openEventEditDialog({ event, isNew }: CalendarProtocol['up']['openeventmodal']): Promise<void> {
    const { EventDialog } = await import('./EventDialog.ts');
    this.eventDialog ??= new EventDialog(this);
    await this.eventDialog.show(event, isNew && !this.isReadonly);
  }

  async showICalSyncDialog(): Promise<void> {
    if (this.isReadonly) return;
    const { showICalSyncDialog } = await import('./sync-feed.ts');
    await showICalSyncDialog(this.document?.icalUrl ?? '', (url, events) => this.post('syncical', { url, events }));
  }

  get exports(): Record<string, () => unknown> {
    const formats = Object.entries({ 'iCalendar (ICS)': 'ics', CSV: 'csv', JSON: 'json' });
    return Object.fromEntries(formats.map(([label, format]) => [label, () => this.exportCalendar(format)]));
  }

  async exportCalendar(format: string): Promise<void> {
    const events = this.document?.events;
    if (!events) return console.warn('Error parsing calendar data for export');
    if (events.length === 0) return alert('No events to export');
    const save = (text: string) => downloadText(text, `calendar_export.${format}`);
    if (format === 'ics') save((await import('./write-ics.ts')).generateICS(events, new URL(QZ_Global.getAppDomain()).hostname));
    else if (format === 'csv') save((await import('./write-csv.ts')).generateCSV(events));
    else if (format === 'json') save(JSON.stringify(events, null, 2));
  }
}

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
    return [
      dropDown('View', this.property('calendarView'), calendarViews),
      dropDown('Theme', this.property('calendarTheme'), calendarThemes),
      colorsOf(this.components[0]).map(([label, , property]) => colorRow(label, property)),
    ];
  }
}

export class QZ_Calendar_IDQuickSettings extends PowerUpToolbar<QZ_Calendar_ID> {
  override controls() {
    return [
      menuTool('View', 'calendar', this.property('calendarView'), calendarViews),
      menuTool('Theme', 'palette', this.property('calendarTheme'), calendarThemes),
      colorsOf(this.components[0]).map(([label, icon, property]) => colorTool(label, icon, property)),
    ];
  }
}

function menuTool<Value extends string>(label: string, name: IconName, { value, write }: Property<Value>, options: Record<Value, string>) {
  const items = (Object.keys(options) as Value[]).map((each) => ({
    label: options[each],
    checked: each === value,
    run: () => write(each),
  }));
  return toolButton(label, name, ({ currentTarget }) => openMenu(currentTarget as HTMLElement, items));
}
