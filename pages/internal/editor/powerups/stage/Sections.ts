import { panelSection, toolButton } from '#common/widgets/controls.ts';

/** The id, the title and the controls of one section. */
export type TitledSection<Id extends string = string> = readonly [id: Id, title: string, controls: unknown];

/** Which sections of the properties are folded, whatever is selected. With `ids` all of these are folded together, else those that show. */
export class Sections<Id extends string = string> {
  private closed = new Set<Id>();
  /** What was folded before all of them were. */
  private kept: ReadonlySet<Id> | undefined;
  private shown: readonly Id[] = [];

  constructor(private readonly ids?: readonly Id[]) {}

  redraw: () => void = () => {};

  draw(sections: readonly TitledSection<Id>[]): unknown {
    this.shown = sections.map(([id]) => id);
    return sections.map(([id, title, controls]) =>
      panelSection(title, { value: !this.closed.has(id), write: (isOpen) => this.turn(id, isOpen) }, controls),
    );
  }

  tool(): unknown {
    const isOpen = this.hasOpen;
    return toolButton(isOpen ? 'Collapse all' : 'Expand all', isOpen ? 'chevrons-up' : 'chevrons-down', () => this.foldAll());
  }

  private turn(id: Id, isOpen: boolean): void {
    if (isOpen) {
      this.closed.delete(id);
      this.kept = undefined;
    } else this.closed.add(id);
    this.redraw();
  }

  private foldAll(): void {
    const { kept, closed, ids = this.shown } = this;
    if (this.hasOpen) {
      this.kept = closed;
      this.closed = new Set([...closed, ...ids]);
    } else {
      this.closed = new Set(kept && ids.some((id) => !kept.has(id)) ? kept : []);
      this.kept = undefined;
    }
    this.redraw();
  }

  private get hasOpen(): boolean {
    return this.shown.some((id) => !this.closed.has(id));
  }
}
