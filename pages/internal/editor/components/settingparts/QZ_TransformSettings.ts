import type { Box } from '../../../common/utils/geometry.ts';
import { numberBox, type Property } from '../../../common/widgets/controls.ts';
import { isGroup, type Owner } from '../../model/PropertyStore.ts';
import { boxAround } from '../base/box-around.ts';
import { fit } from '../base/fit.ts';
import type { Panel } from '../base/Panel.ts';
import type { QZ_Component } from '../base/QZ_Component.ts';
import { Settings } from '../base/Settings.ts';

/** Place, size and rotation, in page units at every zoom. Several components, and those of a group, move and grow together. */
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

  override controls() {
    const [item, other] = this.settingsHolder.items;
    const single = item && !other && !isGroup(item) ? item : null;
    // A line has end points to hold.
    if (this.components.length === 0 || single?.TRANSFORM) return [];
    const { HRESIZE, VRESIZE, CANNOT_ROTATE } = (single ?? { CANNOT_ROTATE: true }) as Partial<Resizing>;
    const box = boxAround(this.components);
    const options = { disabled: this.settingsHolder.items.some(isLocked), min: -99999, max: 99999 };
    return [
      numberBox('X', this.side('x', box), options),
      numberBox('Y', this.side('y', box), options),
      VRESIZE ? '' : numberBox('W', this.side('width', box), { ...options, min: 1 }),
      HRESIZE ? '' : numberBox('H', this.side('height', box), { ...options, min: 1 }),
      CANNOT_ROTATE ? '' : numberBox('Rotation', this.property('eangle'), { ...options, icon: 'angle', unit: '°' }),
    ];
  }

  private side(name: keyof Box, box: Box): Property<number> {
    const assign = (value: number) => {
      let before: Box | undefined;
      return (component: QZ_Component) => {
        before ??= boxAround(this.components);
        fit(component, before, { ...before, [name]: value });
      };
    };
    return { value: box[name], write: (value) => this.edit(assign(value)), preview: (value) => this.preview(assign(value)) };
  }
}

export const isLocked = (item: Owner): boolean => (isGroup(item) ? item.locked : item.transformLock);

/** How a kind may be changed. */
interface Resizing {
  /** Only its width, or only its height. */
  readonly HRESIZE: boolean;
  readonly VRESIZE: boolean;
  readonly CANNOT_ROTATE: boolean;
}
