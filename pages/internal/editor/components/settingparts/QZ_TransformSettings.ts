import type { Box } from '#common/utils/geometry.ts';
import { numberBox, type Property, toolButton } from '#common/widgets/controls.ts';
import { boxAround, outerBox } from '../../model/box-around.ts';
import { fitterOf, isFree, keepsItsSize } from '../../model/fit.ts';
import { isGroup, isLocked } from '../../model/PropertyStore.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { aroundAll } from '../base/around-all.ts';
import type { Panel } from '../base/Panel.ts';
import { Settings } from '../base/Settings.ts';

/**
 * Place, size and rotation, in page units at every zoom. Several components, and those of a group, move and grow together; turned by a number,
 * each would go about its own middle. On a board, which has no edges, all this is for the hand alone.
 */
export class QZ_TransformSettings extends Settings<QZ_Component> {
  constructor(readonly settingsHolder: Panel<QZ_Component>) {
    super(settingsHolder.editor);
  }

  get components(): readonly QZ_Component[] {
    return this.settingsHolder.members;
  }

  override renderNow(): void {
    this.settingsHolder.renderNow();
  }

  /** The one selected component; null when a group or several items are selected. */
  private get single(): QZ_Component | null {
    const [item, other] = this.settingsHolder.items;
    return item && !other && !isGroup(item) ? item : null;
  }

  override controls() {
    const { single } = this;
    // A line has end points to hold.
    if (qz_main.IDEAMODE || this.components.length === 0 || single?.TRANSFORM) return [];
    const { resizes } = single ?? { resizes: 'both' };
    const turns = single !== null && !single.CANNOT_ROTATE;
    const options = { disabled: this.settingsHolder.items.some(isLocked), min: -99999, max: 99999 };
    const size = { ...options, min: 1, disabled: options.disabled || keepsItsSize(this.settingsHolder.items) };
    const { textEditor } = this.editor;
    const box = { ...this.box(), ...(textEditor && textEditor.component === single && { width: textEditor.width }) };
    return [
      aroundAll(this.settingsHolder.items.length),
      numberBox('X', this.side('x', box), options),
      numberBox('Y', this.side('y', box), options),
      isFree(resizes, 'width') && numberBox('W', this.side('width', box), size),
      isFree(resizes, 'height') && numberBox('H', this.side('height', box), size),
      turns && numberBox('Rotation', this.rotation, { ...options, icon: 'angle', unit: '°' }),
      turns && !options.disabled && toolButton('Rotate by a quarter', 'rotate-clockwise', () => this.editor.rotateComponent()),
    ];
  }

  /** A turned picture cannot be cropped. */
  private get rotation(): Property<number> {
    const angle = this.property('eangle');
    const write = (degrees: number) => {
      if (degrees !== 0) this.editor.disableCropMode();
      angle.write(degrees);
    };
    return { ...angle, write };
  }

  private side(name: keyof Box, shown: Readonly<Box>): Property<number> {
    const assign = (value: number) => {
      let before: Readonly<Box> | undefined;
      let fit: ReturnType<typeof fitterOf> | undefined;
      return (component: QZ_Component) => {
        if (!before && (name === 'x' || name === 'y')) this.moveContents(name, value - this.box()[name]);
        before ??= this.box();
        fit ??= fitterOf(this.settingsHolder.items);
        const isInProportion = this.single && Reflect.get(this.single, 'maintainSize') && (name === 'width' || name === 'height');
        const growth = isInProportion ? value / before[name] : 1;
        const grown = (length: number) => (isInProportion ? Math.max(1, Math.round(length * growth)) : length);
        fit(component, before, { ...before, width: grown(before.width), height: grown(before.height), [name]: value });
      };
    };
    return { value: shown[name], write: (value) => this.edit(assign(value)), preview: (value) => this.preview(assign(value)) };
  }

  /** What lies in the selected frames goes along. */
  private moveContents(axis: 'x' | 'y', distance: number): void {
    const own = new Set(this.components);
    for (const component of this.editor.carriedComponents) if (!own.has(component)) component[axis] += distance;
  }

  private box(): Readonly<Box> {
    const { x, y, width, height } = this.single ?? boxAround(this.settingsHolder.items.map(outerBox));
    return { x, y, width, height };
  }
}
