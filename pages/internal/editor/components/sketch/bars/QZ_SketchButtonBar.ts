import { frame, itemsOf } from '../../base/kind.ts';
import type { Text } from '../../base/properties.ts';
import { QZ_ButtonBar } from '../../navigation/bars/QZ_ButtonBar.ts';
import { aligned, laidOut } from '../../navigation/ItemGroup.ts';
import { boxFigure, rectangle, sketch, strokes, using } from '../figures.ts';
import { twinOf } from '../twin.ts';
import { barKeys, barLacks, drawnItem, SketchBarSettings } from './bar.ts';

/** Buttons that share one outline. */
export class QZ_SketchButtonBar extends twinOf(QZ_ButtonBar, { ...barKeys(), textAlign: 'center' as Text['textAlign'] }, barLacks) {
  override draw() {
    const { width, height } = this;
    const all = itemsOf(this);
    const share = width / all.length;
    const buttons = all.map((each) =>
      drawnItem(this, each, share, rectangle(0, 0, share, height), each.index > 0 && strokes(`M0 0V${height}`)),
    );
    const row = laidOut('is-shared', buttons, { '--align': aligned(this).justifyContent });
    return sketch(this, [using({ fill: '' }, boxFigure(this))], frame(this, row));
  }
}

export class QZ_SketchButtonBarSettings extends SketchBarSettings {}
