/*
 * Remembers which sections of the properties panel are folded. Each draw notes the sections on
 * show and gives them a switch; every fold changes the set of closed ones and calls redraw. One
 * tool folds all sections, or brings back the arrangement from before.
 */
import { panelSection, toolButton } from '../../../../../common/widgets/controls.ts';

export const sectionTitles = {
  following: 'In its container',
  content: 'Content',
  table: 'Table',
  colors: 'Colours',
  text: 'Text',
} as const;
export type SectionId = keyof typeof sectionTitles;
const ids = Object.keys(sectionTitles) as SectionId[];

/** Which sections of the properties are folded, whatever is selected. */
export class Sections {
  private closed = new Set<SectionId>();
  /** What was open before all of them were closed. */
  private kept: ReadonlySet<SectionId> | undefined;
  /**
   * The sections of the last draw. Only these decide whether the tool collapses or expands.
   */
  private shown: SectionId[] = [];

  redraw: () => void = () => {};

  draw(sections: readonly (readonly [SectionId, unknown])[]): unknown {
    this.shown = sections.map(([id]) => id);
    return sections.map(([id, controls]) =>
      panelSection(sectionTitles[id], { value: !this.closed.has(id), write: (isOpen) => this.turn(id, isOpen) }, controls),
    );
  }

  tool(): unknown {
    const isOpen = this.hasOpen;
    return toolButton(isOpen ? 'Collapse all' : 'Expand all', isOpen ? 'chevrons-up' : 'chevrons-down', () => this.foldAll());
  }

  private turn(id: SectionId, isOpen: boolean): void {
    if (isOpen) {
      this.closed.delete(id);
      // A section opened by hand starts a new arrangement, so the remembered one no longer counts.
      this.kept = undefined;
    } else this.closed.add(id);
    this.redraw();
  }

  private foldAll(): void {
    const { kept, closed } = this;
    if (this.hasOpen) {
      // Keeps the old set itself. It stays unchanged, as closed gets a new one on the next line.
      this.kept = closed;
      this.closed = new Set(ids);
    } else {
      // With only the table folded before, it alone is folded again. If nothing was kept, or the
      // kept set would leave all closed, every section opens.
      this.closed = new Set(kept && ids.some((id) => !kept.has(id)) ? kept : []);
      this.kept = undefined;
    }
    this.redraw();
  }

  private get hasOpen(): boolean {
    return this.shown.some((id) => !this.closed.has(id));
  }
}
