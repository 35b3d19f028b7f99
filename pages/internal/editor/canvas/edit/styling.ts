import { display_ActionIndicator } from '../../../common/utils/notices.ts';
import { assignVisibly } from '../../components/base/assign-visibly.ts';
import { border, fill, font, shadow, sideBorder } from '../../components/base/properties.ts';
import { isGroup } from '../../model/PropertyStore.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { EditManager } from './EditManager.ts';

const styles = Object.keys({ ...fill(), ...border(), ...sideBorder(), ...shadow(), ...font() });
/** Lines with a course of their own have no style that others could take. */
const lines = ['QZ_ConnectorPath', 'QZ_ArrowPath'];

/** Giving components the look of another one. */
export const stylingOperations = {
  copyStyles(): void {
    const [item, another] = this.selected;
    if (!item || another) display_ActionIndicator('Select a single component to copy its styles');
    else if (isGroup(item)) display_ActionIndicator('Select a single component and not group to copy its styles');
    else if (!lines.includes(item.NAME)) {
      this.copyStylesComp = item;
      display_ActionIndicator('Copied styles');
    }
  },

  /** Each component takes the styles that its kind has. */
  pasteStyles(): void {
    const values = this.copyStylesComp?.e2xml.settings.properties ?? {};
    const names = styles.filter((name) => name in values);
    QZ_ChangeManager.edit(this.editor.getSelectedComponents(), (component) => {
      for (const name of names) if (name in component.defaults) assignVisibly(component, name, values[name]);
    });
  },
} satisfies ThisType<EditManager>;
