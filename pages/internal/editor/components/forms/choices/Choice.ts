import type { TickBox } from '#editor/model/QZ_Component.ts';
import { QZ_Component } from '../../base/kind.ts';

/** A radio button or a check box: whoever plays or only looks can choose it. */
export abstract class Choice extends QZ_Component {
  declare selected: boolean;
  override readonly hasThemes = true;
  override readonly isOneOfSeveral: boolean = true;

  /** Radio buttons are placed one after another, and at most one answers their question. What is stored without `selected` is ticked. */
  override prepare(): void {
    if (this.isOneOfSeveral) this.selected = false;
  }

  get isTicked(): boolean {
    return this.viewed?.isTicked ?? this.selected;
  }

  override playClick() {
    return { isTicked: this.isOneOfSeveral || !this.isTicked };
  }

  override tickBoxes(): TickBox[] {
    const { element, isTicked } = this;
    return [{ element, isTicked, role: this.isOneOfSeveral ? 'radio' : 'checkbox' }];
  }
}
