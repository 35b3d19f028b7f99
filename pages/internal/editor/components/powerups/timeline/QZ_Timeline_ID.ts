/*
 * Keeps the events and settings of a timeline as one encoded text, while a framed page draws them.
 * The page asks for dialogs, videos and covers through the commands, and the dialogs and controls
 * answer by posting changes to the page. The panel and the toolbar both get their values from
 * settingsOf, so they show the same fallbacks and write in the same way. Exports and the list of
 * items work from the document itself.
 */
import { encodeDocument, type Handlers } from '../../../../../../contract/powerups/frame.ts';
import type { CoverType } from '../../../../../../contract/powerups/planning.ts';
import {
  defaultAccentColor,
  type EventFields,
  readTimeline,
  type Timeline,
  type TimelineEvent,
  type TimelineProtocol,
  type TimelineSettings,
  timelineNames,
} from '../../../../../../contract/powerups/timeline.ts';
import { coverFiles } from '../../../../common/powerups/covers.ts';
import { coverCaption, sortByDate } from '../../../../common/powerups/event-dates.ts';
import { colorOr } from '../../../../common/utils/colours.ts';
import { choiceItems } from '../../../../common/widgets/fields/choices.ts';
import { alert } from '../../../../common/widgets/questions.ts';
import { choice, colorRow, type Property, toggleButton, toolButton, withProperties } from '../../base/kind.ts';
import { colorTool, menuTool, PowerUpPanel, PowerUpToolbar, pageColor } from '../base/PowerUpToolbar.ts';
import { Planning } from '../framed/Planning.ts';
import { powerUpFont } from '../framed/PowerUp.ts';
import type { EventDialog } from './EventDialog.ts';
import { generateCSV, generateJSON } from './exports.ts';

const timeline = { timelineData: encodeDocument({ events: [], settings: {} }), autoSize: true, esize: { width: 900, height: 400 } };

/** Events along a line, each with a date or a label. */
export class QZ_Timeline_ID extends withProperties(Planning<TimelineProtocol, Timeline, TimelineEvent>, timeline, powerUpFont()) {
  override readonly kindTitle = 'Timeline';
  readonly kindIcon = 'timeline-event';
  readonly frameNames = timelineNames;
  readonly mergedTexts = ['timelineData'] as const;
  readonly generating = { noun: 'Timeline', subject: 'timeline', aitype: 'gentimeline', mainList: 'events' };
  readonly exports = { CSV: () => this.exportTimeline('csv'), JSON: () => this.exportTimeline('json') };
  /**
   * Made when the page first asks for it and then used again for later requests.
   */
  private eventDialog: EventDialog | undefined;

  protected readonly commands: Handlers<TimelineProtocol['up']> = {
    // The import keeps the code of the dialog out of the first load; playing a video shares the
    // same module.
    openeventmodal: async (request) => {
      const { EventDialog } = await import('./EventDialog.ts');
      this.eventDialog ??= new EventDialog(this);
      await this.eventDialog.show(request);
    },
    playvideo: async ({ videoUrl, title }) => (await import('./EventDialog.ts')).playVideo(videoUrl, title),
    viewcovers: ({ eventId, url }) => this.viewCovers(eventId, url),
  };

  protected read(value: unknown): Timeline {
    return readTimeline(value);
  }

  protected initFields() {
    return {};
  }

  /**
   * Sorted by date for whoever reads the items, with the caption as the place of each event; the
   * stored order is not what they get.
   */
  protected itemsOf({ events }: Timeline) {
    return sortByDate(events).map((event) => ({ item: event, place: coverCaption(event) }));
  }

  protected override get isTransparent(): boolean {
    return this.settings.theme === 'transparent';
  }

  /**
   * Empty until there is a document, so the readers below fall back to their defaults instead of
   * failing.
   */
  get settings(): TimelineSettings {
    return this.document?.settings ?? {};
  }

  /** A size that the user has given stands, and a page that is not laid out yet reports next to none. */
  override setSize({ width = 0, height = 0 }: { width?: number; height?: number }): void {
    // Width and height are judged apart: a report of 900 by 30 passes on the width of 900 and
    // leaves the height undefined. Exactly 50 is still too small.
    if (this.autoSize) super.setSize({ width: width > 50 ? width : undefined, height: height > 50 ? height : undefined });
  }

  override getFileAssets(): string[] {
    return coverFiles(this.document?.events ?? []);
  }

  /** After a file of the wrong type the library is there again. */
  override async pickCover(mediaType: CoverType): Promise<string | undefined> {
    const file = await (await this.editor.use('imageController'))?.pick('Choose a cover', mediaType);
    // A closed library gives no file and so undefined, which ends the asking. A file without a
    // type is accepted, as there is nothing to compare.
    if (!file?.type || file.type === mediaType) return file?.id;
    await alert(`Select only ${mediaType} files`);
    // Asks again until a file fits or the user gives up; the alert is awaited first, so the
    // message is read before the library opens.
    return this.pickCover(mediaType);
  }

  /**
   * Posted to the page rather than written into the document here, as the settings are.
   */
  applyEventUpdate(eventId: string | null, isNew: boolean, event: EventFields): void {
    this.post('updateevent', { eventId, isNew, event });
  }

  exportTimeline(format: string): Promise<void> {
    return this.exportAs(format, { csv: generateCSV, json: generateJSON });
  }
}

const themes = {
  light: { label: 'Light', icon: 'sun' },
  dark: { label: 'Dark', icon: 'moon' },
  transparent: { label: 'Transparent', icon: 'square' },
} as const;
const layouts = { horizontal: 'Horizontal', vertical: 'Vertical' };
const labelTypes = { date: 'Dates', label: 'Labels' };

/**
 * The value of one setting without undefined: the controls need something to show, so settingsOf
 * has to fill in a default.
 */
type Setting<Name extends keyof TimelineSettings> = Property<NonNullable<TimelineSettings[Name]>>;

/** They lie in the document, so the page applies them. */
function settingsOf(timeline: QZ_Timeline_ID) {
  const { theme, layout, labelType, accentColor } = timeline.settings;
  // A theme that is not in the list, say 'sepia', counts as 'light'. The toolbar looks up its
  // label and icon by this value, so it must be a key of themes. Object.hasOwn also turns down
  // inherited names such as 'toString'. Layout and label type fall back only when they are
  // missing.
  return {
    theme: { value: theme && Object.hasOwn(themes, theme) ? theme : 'light', write: (theme) => timeline.post('settheme', { theme }) },
    layout: { value: layout ?? 'horizontal', write: (layout) => timeline.post('setlayout', { layout }) },
    labelType: { value: labelType ?? 'date', write: (labelType) => timeline.post('setlabeltype', { labelType }) },
    accentColor: pageColor(colorOr(accentColor, defaultAccentColor), (accentColor) => timeline.post('setaccentcolor', { accentColor })),
  } satisfies { [Name in keyof TimelineSettings]: Setting<Name> };
}

export class QZ_Timeline_IDSettings extends PowerUpPanel<QZ_Timeline_ID> {
  override controls() {
    const [timeline] = this.components;
    // With no component there is nothing to read or write, so the panel stays empty.
    if (!timeline) return [];
    const { theme, layout, labelType, accentColor } = settingsOf(timeline);
    return [
      choice('Layout', layout, layouts),
      choice('Events show', labelType, labelTypes),
      choice('Theme', theme, themes),
      colorRow('Accent colour', accentColor),
    ];
  }
}

export class QZ_Timeline_IDQuickSettings extends PowerUpToolbar<QZ_Timeline_ID> {
  /**
   * A choice of this toolbar alone: it is not stored in the timeline and starts as off with each
   * new toolbar.
   */
  private enableImages = false;

  override controls() {
    const [timeline] = this.components;
    if (!timeline) return [];
    const { theme, layout, labelType, accentColor } = settingsOf(timeline);
    // The button in the bar shows the theme in use, not a fixed icon.
    const { label, icon } = themes[theme.value];
    return [
      toolButton('Add event', 'plus', () => timeline.post('addevent', {})),
      menuTool('Layout', 'layout', [...choiceItems(layout, layouts), 'line', ...choiceItems(labelType, labelTypes)]),
      menuTool(`Theme: ${label}`, icon, choiceItems(theme, themes)),
      colorTool('Accent colour', 'paint', accentColor),
    ];
  }

  protected override promptOptions(): unknown {
    const write = (enableImages: boolean) => {
      this.enableImages = enableImages;
      // Setting a plain field draws nothing, so the toggle would keep its old look without this.
      this.renderNow();
    };
    return toggleButton('Include images', { value: this.enableImages, write }, 'photo');
  }

  protected override requestFields(userPrompt: string, isConversion: boolean): object {
    // Added after the fields of the base class, so the choice made here wins over a field of the
    // same name.
    return { ...super.requestFields(userPrompt, isConversion), enableImages: this.enableImages };
  }
}
