/*
 * Draws a label and ties its type to its looks. `takeType` is the one way by which a type is set
 * here, both from the panel and from `beginAs`, so size, weight and box change together with it.
 * `draw` itself reads no type: it only places the text and its icon, and a font size changed
 * afterwards stays as it is.
 */
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import {
  alignedText,
  assignVisibly,
  checkBox,
  customCSS,
  dropDown,
  frame,
  label,
  PropertiesPanel,
  placeInRow,
  QZ_Component,
  row,
  textIcon,
  tones,
  withIcon,
  withProperties,
} from '../base/kind.ts';
import { fitContent, fittingContent } from '../forms/choices/fit-content.ts';

const labelTypes = { heading1: 'Heading 1', heading2: 'Heading 2', heading3: 'Heading 3', normal: 'Normal', small: 'Small' };
type LabelType = keyof typeof labelTypes;
const sizes: Readonly<Record<LabelType, number>> = { heading1: 32, heading2: 24, heading3: 18, normal: 14, small: 12 };

/** A label of one line, with an icon beside it if one is chosen. */
export class QZ_Label extends withProperties(
  QZ_Component,
  alignedText({ text: 'Label', fontColor: tones.ink }),
  textIcon(),
  { verticalCenter: true, labelType: 'normal' as LabelType, esize: { width: 120, height: 24 } },
  customCSS(),
) {
  override readonly hasThemes = true;

  override draw() {
    const place = { justifyContent: placeInRow(this), alignItems: this.verticalCenter ? 'center' : 'baseline' };
    return frame(this, withIcon(this, label(this, { flex: 'initial' })), place);
  }

  override followText({ esize }: Pick<this, 'esize'>) {
    return fittingContent(this, esize);
  }

  /** A user who has searched for a heading gets one at once. */
  override beginAs(words: string): void {
    // "Heading 2" and "headline" pass, in capitals or not; "subheading" does not, as the word must
    // begin this way.
    if (!/^head/i.test(words.trim())) return;
    QZ_ChangeManager.edit([this], () => takeType(this, 'heading2'));
    // The step that has placed the label takes this back, too.
    QZ_ChangeManager.delLastUndo();
  }
}

/**
 * The order counts: `fitContent` comes last, so that the box is fitted to the new font. For
 * example, `heading2` gives size 24 in bold, `small` gives 12 in normal weight.
 */
function takeType(each: QZ_Label, labelType: LabelType): void {
  each.labelType = labelType;
  assignVisibly(each, 'fontSize', sizes[labelType]);
  assignVisibly(each, 'fontWeight', labelType.startsWith('heading') ? 'bold' : 'normal');
  fitContent(each, each.esize);
}

export class QZ_LabelSettings extends PropertiesPanel<QZ_Label> {
  override controls() {
    // The drop-down gets its own `write`, because the plain property would change the name of the
    // type and leave the font alone.
    const write = (labelType: LabelType) => this.edit((each) => takeType(each, labelType));
    return [
      row('Type', dropDown('Label type', { value: this.value('labelType'), write }, labelTypes)),
      checkBox('Centre vertically', this.property('verticalCenter'), { width: 'wide' }),
    ];
  }
}
