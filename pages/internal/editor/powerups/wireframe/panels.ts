/*
 * Builds the controls for selected wireframes twice over: as a full settings panel and as a quick
 * toolbar. Both read through shared helpers that reduce the selection to one value, or to
 * undefined when it is mixed, and both write through the panel's edit, which applies a change to
 * the selected components. Device, size, mode, accent and font thus behave alike in either place.
 * The quick toolbar also shapes the prompt options and the fields of a request.
 */
import { html } from 'lit';
import { icon } from '#common/icons.ts';
import { choice, colorBox, dropDown, type Property, toggleButton, toolButton } from '#common/widgets/controls.ts';
import { choiceItems } from '#common/widgets/fields/choices.ts';
import { openColorPicker } from '#common/widgets/fields/color-picker.ts';
import { openMenu } from '#common/widgets/menu.ts';
import type { Settings } from '../../components/base/Settings.ts';
import { AttachingToolbar } from '../base/AttachingToolbar.ts';
import { menuTool, opaqueColor, PowerUpPanel } from '../base/PowerUpToolbar.ts';
import { DEVICE_TURN, deviceIcon, deviceItems, isLandscapeDevice, sizeModes } from './devices.ts';
import { deviceOr } from './drawing/devices.ts';
import { look, lookSpec } from './drawing/looks/themes.ts';
import { THEME_LABELS } from './look.ts';
import type { QZ_Wireframe_ID } from './QZ_Wireframe_ID.ts';

type Panel = Settings<QZ_Wireframe_ID>;

/** All that are selected take the device, each with its screen laid out anew, as one step. */
const pickDevice = (panel: Panel, device: string) => panel.edit((wireframe) => wireframe.switchDevice(device));

/** The common value of what is selected. */
function common<Value>({ components }: Panel, read: (wireframe: QZ_Wireframe_ID) => Value): Value | undefined {
  // A set drops repeats, so a second entry means that the values differ: two phones give one
  // entry, a phone and a tablet give two. Undefined stands for mixed, so the reader should give a
  // defined value for each component.
  const [value, other] = new Set(components.map(read));
  return other === undefined ? value : undefined;
}

/**
 * The panel and the toolbar share this property, so a size chosen in one is read the same way in
 * the other.
 */
const sizeMode = (panel: Panel): Property<keyof typeof sizeModes> => ({
  value: common(panel, (wireframe) => wireframe.getSizeMode()),
  write: (mode) => panel.edit((wireframe) => wireframe.setSizeMode(mode)),
});

/** A theme without a dark variant stays light. */
const isDark = (panel: Panel): Property<boolean> | undefined =>
  panel.components.some(({ wireTheme }) => lookSpec({ theme: wireTheme, mode: 'dark' }).mode === 'dark')
    ? {
        value: common(panel, ({ wireMode }) => wireMode === 'dark'),
        // Writes to the whole selection, including wireframes whose theme has no dark variant; the
        // control appears as soon as one of them has it.
        write: (isDark) => panel.edit((wireframe) => Object.assign(wireframe, { wireMode: isDark ? 'dark' : 'light' })),
      }
    : undefined;

const accent = (panel: Panel) => {
  // Gives back a function for one wireframe, so that writing and previewing make exactly the same
  // change.
  const assign = (color: string) => (wireframe: QZ_Wireframe_ID) => Object.assign(wireframe, { wireAccent: color });
  // The value comes from the resolved look, because wireAccent is empty as long as the theme's own
  // accent is used.
  return opaqueColor({
    value: common(panel, ({ wireLook }) => look(wireLook).accent),
    write: (color) => panel.edit(assign(color)),
    preview: (color) => panel.preview(assign(color)),
  });
};

/**
 * The font controller is fetched on demand, and nothing opens if it does not come. The quick
 * toolbar gets its menu, the panel the other view; both are given the whole selection.
 */
const openFonts = async (panel: Panel, anchor: HTMLElement, isQuick: boolean) =>
  (await panel.editor.use('fontController'))?.[isQuick ? 'openMenu' : 'openUsed'](anchor, panel.components);

export class QZ_Wireframe_IDSettings extends PowerUpPanel<QZ_Wireframe_ID> {
  /**
   * Entries may be false where a control does not apply, such as the mode for themes without a
   * dark variant. Its neighbour in the row then becomes wide to fill the gap.
   */
  override controls() {
    const device = common(this, (wireframe) => wireframe.device);
    const open = ({ currentTarget }: Event) =>
      openMenu(
        currentTarget as HTMLElement,
        deviceItems(device, (key) => pickDevice(this, key)),
      );
    const mode = isDark(this);
    // One wireframe with its own accent is enough to show the button that gives the theme's accent
    // back to the whole selection.
    const ownAccent = this.components.some(({ wireAccent }) => wireAccent !== '');
    // The empty font is replaced before comparing, so wireframes that all use the theme's font
    // show these words, and only differing ones show "Mixed".
    const font = common(this, (wireframe) => wireframe.getWireFont() || 'Font of the theme') ?? 'Mixed';
    return [
      html`<button class="qz-field is-wide" aria-label="Device" aria-haspopup="menu" @click=${open}>
        ${icon(deviceIcon(device ?? ''))}<span class="qz-grow qz-clip">${device === undefined ? 'Mixed' : deviceOr(device).label}</span>${icon('chevron-down')}
      </button>`,
      choice('Size', sizeMode(this), sizeLabels, { width: 'wide' }),
      dropDown('Theme', this.property('wireTheme') as Property<keyof typeof THEME_LABELS>, THEME_LABELS, mode ? {} : { width: 'wide' }),
      mode &&
        choice(
          'Mode',
          { value: mode.value === undefined ? undefined : mode.value ? 'dark' : 'light', write: (name) => mode.write(name === 'dark') },
          { light: 'Light', dark: 'Dark' },
        ),
      colorBox('Accent', accent(this), ownAccent ? {} : { width: 'wide' }),
      ownAccent &&
        html`<button class="qz-btn" @click=${() => this.edit((wireframe) => Object.assign(wireframe, { wireAccent: '' }))}>Theme accent</button>`,
      html`<button class="qz-field is-wide" aria-label="Font: ${font}" aria-haspopup="dialog" @click=${({ currentTarget }: Event) => openFonts(this, currentTarget as HTMLElement, false)}>
        <span class="qz-grow qz-clip">${font}</span>${icon('chevron-right')}
      </button>`,
      choice('Words', this.property('textStyle'), { theme: 'Words', blocks: 'Blocks' }, { width: 'wide' }),
      this.components.length === 1 &&
        html`<button class="qz-btn is-wide" @click=${() => this.components[0]?.openImport()}>${icon('upload')}Import</button>`,
    ];
  }
}

const examples = [
  'A booking form for a barber, with name, phone number and date',
  'The start page of a bike shop with search, offers and opening hours',
  'Settings of a music player',
  'A dashboard for the sales of an ice cream shop, with a chart and a table',
];

/**
 * Stands below the class that uses it, which works because the labels are only read when the
 * controls are drawn.
 */
const sizeLabels = { scroll: sizeModes.scroll.label, fit: sizeModes.fit.label, free: sizeModes.free.label };

export class QZ_Wireframe_IDQuickSettings extends AttachingToolbar<QZ_Wireframe_ID> {
  protected override readonly examples = examples;
  protected override readonly attaching = {
    label: 'Attach a screenshot or sketch to recreate',
    words: 'The screen in the attached picture',
  };

  /**
   * An existing wireframe gets no options. For a new one, the switch for images appears only where
   * pictures can be made.
   */
  protected override promptOptions(isNew: boolean): unknown {
    if (!isNew) return '';
    return [super.promptOptions(isNew), this.attachTool(), this.canIllustrate ? this.imagesToggle() : ''];
  }

  /** The words of the screen come beside those of the user, and not among them. */
  protected override requestFields(prompt: string, isConversion: boolean): object {
    // A conversion does not ask for images, whatever the switch says. The field is left out
    // entirely when it would be false.
    const enableImages = !isConversion && this.enableImages && this.canIllustrate;
    // The prompt comes after the inherited fields, so it replaces a field of that name among them.
    return { ...super.requestFields(prompt, isConversion), prompt, ...(enableImages && { enableImages }) };
  }

  override controls() {
    const device = common(this, (wireframe) => wireframe.device);
    // Turning is a change to the paired device. A mixed selection, or a device without a pair,
    // gives undefined and so no button.
    const turned = device === undefined ? undefined : DEVICE_TURN[device];
    const size = sizeMode(this);
    const theme = this.property('wireTheme') as Property<keyof typeof THEME_LABELS>;
    const mode = isDark(this);
    // The accent is read anew at each click, so the picker starts from the present colour.
    const pick = ({ currentTarget }: Event) => openColorPicker(currentTarget as HTMLElement, 'Accent', accent(this));
    return [
      menuTool(
        `Device: ${device === undefined ? 'Mixed' : deviceOr(device).label}`,
        deviceIcon(device ?? ''),
        deviceItems(device, (key) => pickDevice(this, key)),
      ),
      turned &&
        toolButton(isLandscapeDevice(device ?? '') ? 'Rotate to portrait' : 'Rotate to landscape', 'rotate-rectangle', () =>
          pickDevice(this, turned),
        ),
      menuTool(
        `Size: ${size.value ? sizeModes[size.value].label : 'Mixed'}`,
        size.value ? sizeModes[size.value].icon : 'maximize',
        Object.entries(sizeModes).map(([key, { label, icon, hint }]) => ({
          label,
          icon,
          hint,
          checked: key === size.value,
          // Object.entries gives plain strings, so the key is narrowed back to the names of the
          // modes.
          run: () => size.write(key as keyof typeof sizeModes),
        })),
      ),
      menuTool('Theme', 'palette', choiceItems(theme, THEME_LABELS)),
      mode && toggleButton('Dark', mode, 'moon'),
      html`<button class="qz-tool editor-color-tool" aria-label="Accent" aria-haspopup="dialog" style="--color: ${accent(this).value}" @click=${pick}>${icon('droplet')}<i></i></button>`,
      toolButton('Font', 'typography', ({ currentTarget }) => openFonts(this, currentTarget as HTMLElement, true)),
      this.components.length === 1 && toolButton('Import', 'upload', () => this.components[0]?.openImport()),
    ];
  }
}
