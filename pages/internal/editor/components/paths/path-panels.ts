/*
 * Builds the properties panel and the quick toolbar for paths around one shared set of line
 * controls. These controls show the values of the first selected path, and their changes pass
 * through one method that edits the paths and remembers values for the next connector. Which
 * controls appear depends on whether the holder is the panel, and on whether the first path has
 * labels. Adding a label and redrawing connectors bypass the shared controls.
 */
import { newSeed } from '../base/hand-drawn.ts';
import {
  checkBox,
  choice,
  colorBox,
  colorButton,
  dropDown,
  html,
  numberBox,
  PropertiesPanel,
  type Property,
  QuickToolbar,
  row,
  toggleButton,
  toolButton,
} from '../base/kind.ts';
import { inPercent } from '../base/rows.ts';
import { type AnyPart, SettingsPart } from '../base/SettingsPart.ts';
import { QZ_BorderSettings } from '../settingparts/QZ_BorderSettings.ts';
import { QZ_FontSettings2 } from '../settingparts/QZ_FontSettings2.ts';
import { headBox } from './head-box.ts';
import type { lineLook, Path } from './Path.ts';
import type { QZ_ConnectorPath } from './QZ_ConnectorPath.ts';

/**
 * `arrowSpacing` is added by hand because `lineLook` lacks it; its control appears only where
 * `has` finds it.
 */
type Look = typeof lineLook & { arrowSpacing: number };

/** The next connector starts with all that was chosen for connectors, and with this much of what was chosen for a free path. */
const rememberedOfFreePaths: Record<'panel' | 'toolbar', readonly (keyof Look)[]> = {
  panel: ['arrowAnimDirection', 'labelTransparent'],
  toolbar: ['arrowThickness', 'arrowRadius', 'arrowHeadStart', 'arrowHeadEnd', 'arrowType', 'labelTransparent'],
};

/** The look of connectors and free paths, for panel and toolbar. */
class QZ_LineLookSettings extends SettingsPart<Look> {
  override readonly title = 'Line';
  override readonly icon = 'line';
  override readonly needs = 'arrowStyle';

  override controls() {
    // Each animation except "none" has "-anim" in its key, so the pulse is offered a direction
    // too.
    const isMoving = this.value('arrowAnim')?.includes('-anim');
    return [
      choice('Line type', this.look('arrowType'), types),
      this.isInPanel && colorBox('Line colour', this.look('arrowColor')),
      this.isInPanel && numberBox('Opacity', inPercent(this.look('arrowOpacity')), { icon: null, max: 100, decimals: 0, unit: '%' }),
      dropDown('Line style', this.isInPanel ? this.tracing('arrowStyle') : this.look('arrowStyle'), styles),
      numberBox('Thickness', this.look('arrowThickness'), { icon: 'line', unit: 'px', max: 100 }),
      headBox('Start head', 'Left', this.look('arrowHeadStart')),
      headBox('End head', 'Right', this.look('arrowHeadEnd')),
      this.value('arrowType') === 'stepcurve' && row('Corners', numberBox('Corner radius', this.look('arrowRadius'), pixels)),
      this.has('arrowSpacing') && row('Spacing', numberBox('Spacing', this.look('arrowSpacing'), pixels)),
      this.isInPanel && row('Animation', dropDown('Animation', this.tracing('arrowAnim'), animations)),
      this.isInPanel && isMoving && choice('Direction', this.look('arrowAnimDirection'), directions),
      this.isInPanel && checkBox('Hand-drawn', this.sketchy, { width: 'wide' }),
    ];
  }

  /** The first of the selected paths shows its value. */
  look<Name extends keyof Look>(name: Name): Property<Look[Name]> {
    // Takes over only the `preview` of the underlying property. Writing goes through `choose`
    // instead, so that the value is also remembered.
    const { preview } = this.property(name) as Property<unknown>;
    return { ...(preview && { preview }), value: this.components[0]?.[name], write: (value) => this.choose({ [name]: value }) };
  }

  /** The seed is drawn here, so that co-editors get it. A path that has one keeps it, until the panel gives it up. */
  get sketchy(): Property<boolean> {
    const [first] = this.components;
    const write = (sketchy: boolean) => {
      // Switching off in the toolbar keeps the seed, so switching on again brings back the same
      // strokes. The panel sets it to 0, which counts as none, and the next switching on draws a
      // new one.
      if (!sketchy) this.choose(this.isInPanel ? { sketchy, seed: 0 } : { sketchy });
      else this.choose({ sketchy, seed: first?.seed || newSeed() }, ({ seed }) => (seed ? { seed } : {}));
    };
    return { value: first?.sketchy, write };
  }

  private get isInPanel(): boolean {
    return this.settingsHolder instanceof PropertiesPanel;
  }

  /** Dashes run along a line, so a solid one has none that could. */
  private tracing<Name extends 'arrowStyle' | 'arrowAnim'>(name: Name): Property<Look[Name]> {
    const write = (value: Look[Name]) =>
      this.choose({ [name]: value }, ({ arrowStyle, arrowAnim }) => {
        // Judged for each path by itself: choosing the tracing animation turns a solid path dashed
        // but leaves a dotted one dotted, and choosing a solid line stops the tracing but no other
        // animation.
        if (value === 'pathtracing-anim' && arrowStyle === 'solid') return { arrowStyle: 'dashed' };
        return value === 'solid' && arrowAnim === 'pathtracing-anim' ? { arrowAnim: 'none' } : {};
      });
    return { ...this.look(name), write };
  }

  /**
   * Sets the same values on the paths being edited, plus what `following` derives from each of
   * them, which wins where both name a property.
   */
  private choose(values: Partial<Look>, following?: (path: Look) => Partial<Look>): void {
    // `following` runs before `Object.assign` changes anything, so it sees the path's old values.
    // The rules for seeds and dashes rely on this.
    this.edit((path) => Object.assign(path, values, following?.(path)));
    const remembered = rememberedOfFreePaths[this.isInPanel ? 'panel' : 'toolbar'];
    for (const [name, value] of Object.entries(values)) {
      // The first path decides for the whole selection. A line colour chosen on a free path is not
      // remembered, on a connector it is; a line type chosen on a free path is remembered from the
      // toolbar but not from the panel.
      if (this.components[0]?.CONNECTOR || remembered.includes(name as keyof Look)) this.editor.lastConnectionProperties[name] = value;
    }
  }
}

export class PathPanel extends PropertiesPanel<Path> {
  /**
   * Passing the panel as holder is what makes `isInPanel` true for these controls.
   */
  private readonly line = new QZ_LineLookSettings(this as never);

  /**
   * Font and border settings style the labels alone, so they stay hidden until the first path has
   * one.
   */
  protected override shows(part: AnyPart): boolean {
    return part.isNeeded && (hasLabels(this) || !isForLabels(part));
  }

  /**
   * Redraw is offered for connectors, adding a label for a single path, and a background colour
   * only while the labels are not transparent.
   */
  protected override sections() {
    const redraw = html`<button class="qz-btn is-wide" @click=${() => redrawConnectors(this)}>Redraw</button>`;
    const transparent = this.line.look('labelTransparent');
    return [
      this.section('Line', [...this.line.content, this.components[0]?.CONNECTOR && redraw]),
      this.section('Labels', [
        this.components.length === 1 && html`<button class="qz-btn is-wide" @click=${() => addLabel(this)}>Add label</button>`,
        hasLabels(this) && checkBox('Transparent background', transparent, { width: 'wide' }),
        hasLabels(this) && !transparent.value && row('Background', colorBox('Label background', this.line.look('labelBackground'))),
      ]),
    ];
  }
}

export class PathToolbar extends QuickToolbar<Path> {
  private readonly line = new QZ_LineLookSettings(this as never);

  /**
   * Of the shared parts the toolbar shows the font settings alone; the line controls are placed by
   * `controls`.
   */
  protected override shows(part: AnyPart): boolean {
    return hasLabels(this) && part instanceof QZ_FontSettings2;
  }

  override controls() {
    const transparent = this.line.look('labelTransparent');
    return [
      hasLabels(this) && toggleButton('Transparent label background', transparent, 'droplet-off'),
      hasLabels(this) && !transparent.value && colorButton('Label background', this.line.look('labelBackground')),
      hasLabels(this) && html`<i class="qz-split"></i>`,
      colorButton('Line colour', this.line.look('arrowColor')),
      this.line.button(),
      toggleButton('Hand-drawn', this.line.sketchy, 'scribble'),
      this.components.length === 1 && toolButton('Add label', 'letter-t', () => addLabel(this)),
    ];
  }
}

type Holder = PathPanel | PathToolbar;

/**
 * Despite its name, `labelCollectionJSON` is read as a list of labels here, as in `drawPath`. With
 * nothing selected the answer is false.
 */
const hasLabels = ({ components }: Holder) => Boolean(components[0]?.labelCollectionJSON.length);

const isForLabels = (part: AnyPart) => part instanceof QZ_FontSettings2 || part instanceof QZ_BorderSettings;

/**
 * The path is taken before the wait, so a selection that changes meanwhile does not redirect the
 * label. Without a controller nothing happens.
 */
async function addLabel({ editor, components: [path] }: Holder): Promise<void> {
  if (path) (await editor.use('connectionController'))?.addPathLabel(path);
}

function redrawConnectors(panel: PathPanel): void {
  panel.edit((connector) => (connector as QZ_ConnectorPath).redraw());
  // The edit above redraws here; this sends a message for each connector that is on a page, if
  // there is a connection.
  for (const { cid, onPage } of panel.components)
    if (onPage) qz_main.rtc?.changeSync({ type: 'redrawConnector', cid, repeats: true }, onPage);
}

const pixels = { icon: null, unit: 'px', max: 200 };
/**
 * The keys are the stored values and the texts are what the user reads. `controls` compares with
 * "stepcurve", so a renamed key must change there too.
 */
const types = { line: 'Sharp', stepcurve: 'Rounded', curve: 'Curved' };
const styles = { solid: 'Solid', dashed: 'Dashed', dotted: 'Dotted', dashdot: 'Dash and dot' };
/**
 * Code elsewhere depends on these keys: `drawPath` looks for "dot-anim", `tracing` for
 * "pathtracing-anim" and `controls` for the "-anim" part.
 */
const animations = { none: 'None', 'pathtracing-anim': 'Tracing', 'dot-anim': 'Moving dot', 'pulse-anim': 'Pulse' };
const directions = { forward: 'Forward', reverse: 'Reverse' };
