import type { Pressable } from '#editor/model/QZ_Component.ts';
import { QZ_Component } from '../../base/kind.ts';
import { writtenText } from '../../base/layers.ts';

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

  override getState(): string {
    return this.selected ? 'on' : 'off';
  }

  override playClick() {
    return { isTicked: this.isOneOfSeveral || !this.isTicked };
  }

  override pressables(): Pressable[] {
    const { isTicked, isOneOfSeveral } = this;
    return [{ role: isOneOfSeveral ? 'radio' : 'checkbox', isTicked, words: writtenText(this) }];
  }
}
