import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import type { QZ_Page } from '#editor/model/QZ_Page.ts';
import type { QZ_Artifact_ID } from '#editor/powerups/artifact/QZ_Artifact_ID.ts';
import type { randomNumbers } from '#editor/testing/random-edits.ts';

/** One thing that the application on the board or its user may do. Every third live message of the others is lost. */
export function useArtifact(page: QZ_Page, { next, pick }: ReturnType<typeof randomNumbers>): void {
  const artifact = page.getComponentByCID('QZ_Artifact_ID') as QZ_Artifact_ID;
  const { live } = artifact.view;
  const hear = Object.getPrototypeOf(artifact).applyPeerSignal;
  artifact.applyPeerSignal = (...signal) => next(3) > 0 && hear.apply(artifact, signal);
  const patch = { [`key${next(6)}`]: pick<unknown>([next(1000), { x: next(9), y: next(9) }, [next(9), next(9)], `Text ${next(99)}`]) };
  pick<() => unknown>([
    () => live.write(patch),
    () => live.write(patch),
    () => live.write({ ...patch, both: next(1000) }),
    () => live.write(patch, { undoable: false }),
    () => live.write(patch, { undoable: false, isByHand: true }),
    () => live.store(),
    () => artifact.sendGenText({ data: { artifactEntry: 'index.html', modify: true, artifactRev: next(99) } }),
    QZ_ChangeManager.execUndo,
    QZ_ChangeManager.execUndo,
    QZ_ChangeManager.execRedo,
  ])();
}

/** What the window stores at its end, and whether it then shows what is stored. */
export function endArtifact(page: QZ_Page): void {
  (page.getComponentByCID('QZ_Artifact_ID') as QZ_Artifact_ID).view.live.close();
}

export function readArtifactState(page: QZ_Page) {
  const artifact = page.getComponentByCID('QZ_Artifact_ID') as QZ_Artifact_ID;
  artifact.renderNow();
  artifact.redraw();
  artifact.redrawNow();
  const sorted = (state: object) => JSON.stringify(Object.entries(state).sort());
  return { shown: sorted(artifact.view.live.state), stored: sorted(artifact.getDataObj().state), text: artifact.artifactData };
}
