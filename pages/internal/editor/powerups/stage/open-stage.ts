import { decodeDocument, encodeDocument } from '#contract/powerups/document.ts';
import { needsAssets } from '#editor/model/saved/copy-document.ts';
import { OneStep } from '#editor/model/undo/OneStep.ts';
import type { Scene } from '#stage/Scene.ts';
import { Stage } from '#stage/Stage.ts';
import type { PowerUp } from '../base/PowerUp.ts';
import { type Filling, StageWindow } from './StageWindow.ts';

/**
 * A stage with all that the window shows around it, for a power-up that the user has come into. It lasts until `end()`. The power-up
 * puts its `tools` over the drawing, and hands it each document to `show`.
 */
export function openStage<Document>(powerUp: PowerUp<Document>, scene: Scene<Document>, filling: Filling): Stage<Document> {
  let readable: Document;
  const stage = new Stage<Document>(powerUp.ground, scene, {
    get document() {
      // Nobody but a faulty window stores what cannot be read.
      readable = powerUp.document ?? readable;
      return readable;
    },
    draft: () => structuredClone(powerUp.document ?? readable),
    change: (...call) => Reflect.apply(powerUp.change, powerUp, call),
    preview: (name, fields) => (name === undefined ? powerUp.endPreview() : Reflect.apply(powerUp.preview, powerUp, [name, fields])),
    oneStep() {
      const step = new OneStep();
      return (edit) => (powerUp.onPage ? step.add(powerUp.onPage.undo, edit) : edit());
    },
    get obstacle() {
      if (!powerUp.onPage) return `This ${powerUp.kindTitle.toLowerCase()} was deleted.`;
      return powerUp.isReadonly ? 'You can only look at this now.' : undefined;
    },
    handOver: (copies) => powerUp.editor.editManager.handOver(encodeDocument(copies)),
    takeOver(copies) {
      const text = encodeDocument(copies);
      return needsAssets(text) ? powerUp.editor.editManager.takeOver(text).then(decodeDocument) : undefined;
    },
    get room() {
      return powerUp.editor.canvas.holder.getBoundingClientRect();
    },
    leave: () => void powerUp.presence.stepOut(),
  });
  new StageWindow(stage as unknown as Stage, powerUp.editor, filling);
  return stage;
}
