import { areOverlapping, type Box } from '#common/utils/geometry.ts';
import { ComponentList } from '#editor/features/palette/ComponentList.ts';
import type { PalettePlacement } from '#editor/features/palette/placement.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';

/** Kept free around what is placed. */
const air = 20;
/** What the tool pill covers at the foot of the board, in screen pixels. */
const pillHeight = 64;

/** `qz_main.componentList` of a board, which has no edge, and lines blocks up in rows. */
export class BoardComponentList extends ComponentList {
  override get visiblePart(): Box {
    const seen = this.editor.areaAround(0);
    return { ...seen, height: seen.height - pillHeight / this.editor.SCALE };
  }

  override get covered(): readonly Box[] {
    const { canvas, SCALE } = this.editor;
    return [...document.querySelectorAll('#qzTimerWidget, .meeting-card')].map((card) => {
      const { left, top, width, height } = card.getBoundingClientRect();
      return { ...canvas.toPage({ clientX: left, clientY: top }, SCALE), width: width / SCALE, height: height / SCALE };
    });
  }

  /** A board goes on left of any place. */
  override getSortedComponentsByX(): QZ_Component[] {
    return super.getSortedComponentsByX(Number.NEGATIVE_INFINITY);
  }

  override getInitOffsets(): PalettePlacement {
    const { x, y } = this.editor.getInitialPlacement();
    return { offsetXPos: this.visiblePart.x + x + 100, offsetYPos: this.visiblePart.y + y };
  }

  override getFinalOffsets(width: number, height: number): PalettePlacement {
    const start = this.getInitOffsets();
    return (
      this.findRightOfVisibleComponent(width, height) ??
      this.findAvailableViewportSpace(start, width, height) ??
      this.findAvailableRightSpace(start, width, height)
    );
  }

  /**
   * Finds a place on the right of what one sees, in line with that, as one reads; where something lies there already, as near as can be.
   */
  override findPlaceBesideView(middle: PalettePlacement, width: number, height: number): PalettePlacement | null {
    const present = this.editor.page?.childComponents.data.filter(({ CONNECTOR }) => !CONNECTOR) ?? [];
    const seen = present.filter((component) => areOverlapping(component, this.visiblePart));
    const [last] = seen.sort((one, other) => other.x + other.width - one.x - one.width);
    if (last) {
      const next = { x: last.x + last.width + 2 * air, y: last.y, width, height };
      if (!present.some((component) => areOverlapping(component, next))) return { offsetXPos: next.x, offsetYPos: next.y };
    }
    const { x, y, width: across, height: down } = this.visiblePart;
    const [besideX, besideY] = [across + width, down + height];
    const around = { x: x - besideX, y: y - besideY, width: across + 2 * besideX, height: down + 2 * besideY };
    return this.findAvailableViewportSpace(middle, width, height, around);
  }

  override findAvailableViewportSpace(
    { offsetXPos, offsetYPos }: PalettePlacement,
    width: number,
    height: number,
    area?: Box,
    own?: readonly QZ_Component[],
  ): PalettePlacement | null {
    const wider = super.findAvailableViewportSpace(
      { offsetXPos: offsetXPos - air, offsetYPos: offsetYPos - air },
      width + 2 * air,
      height + 2 * air,
      area,
      own,
    );
    return wider && { offsetXPos: wider.offsetXPos + air, offsetYPos: wider.offsetYPos + air };
  }
}
