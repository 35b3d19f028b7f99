import type { ArtifactLibraryAnswer } from '#contract/rooms/artifact-library.ts';
import type { Feature } from '#editor/features/Feature.ts';
import { Lazy } from '#editor/features/Lazy.ts';
import type { BoardController } from '../../canvas/BoardController.ts';

/** The library of small applications, and those that open over the board. */
export const artifacts: Feature<BoardController> = {
  controller: new Lazy('artifactLibrary', async () => (await import('./QZ_ArtifactLibrary.ts')).QZ_ArtifactLibrary),
  receivers: {
    artifactlibrary: (answer: ArtifactLibraryAnswer) => qz_main.rtc?.replies.get(answer.reqid ?? '')?.(answer),
  },
};
