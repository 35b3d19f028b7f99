import type { DocumentChanges } from '#contract/powerups/document.ts';
import type { EditorController } from '#editor/canvas/EditorController.ts';
import type { ScreenPoint } from '#stage/run-gesture.ts';
import { PowerUp } from './PowerUp.ts';
import { TITLEBAR, TitleBar } from './TitleBar.ts';

/** A power-up with a strip above its drawing that carries its title. `content()` begins with `this.titleBar.draw()`. */
export abstract class TitledPowerUp<Document = unknown, Table extends DocumentChanges<never> = DocumentChanges<never>> extends PowerUp<
  Document,
  Table
> {
  /** What the user has called it; empty for nothing. */
  abstract text: string;
  readonly TITLEBAR = TITLEBAR;
  readonly titleBar: TitleBar = new TitleBar(this);

  getFrameTitle(): string {
    return this.text || this.kindTitle;
  }

  override getLayerLabel(): string {
    return this.getFrameTitle();
  }

  override getFrameLabelOffset(): number {
    return TITLEBAR;
  }

  editTitle(): void {
    this.titleBar.editTitle();
  }

  override openEditor(editor?: EditorController, event?: ScreenPoint): void {
    if (!this.titleBar.takes(event)) super.openEditor(editor, event);
  }
}
