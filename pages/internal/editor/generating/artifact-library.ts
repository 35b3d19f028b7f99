import type { ArtifactLibraryAnswer } from '#contract/rooms/artifact-library.ts';
import type { RoomController } from '../room/RoomController.ts';

/** What takes a model has its time, in milliseconds. */
const patience = { gensplash: 300_000, genmeta: 180_000, publish: 60_000 };

export const artifactLibraryOperations = {
  /** Asks the library of artifacts. Rejects with what the user should read. */
  async artifactLibraryCall(data: object, calltype: string): Promise<ArtifactLibraryAnswer> {
    const fields = { ...this.askerFields, source: this.app };
    const time = Object.hasOwn(patience, calltype) ? patience[calltype as keyof typeof patience] : 15_000;
    return this.awaitReply<ArtifactLibraryAnswer>('al', time, (reqid) =>
      this.deliver('artifactlibrary', { ...fields, calltype, data: { ...data, reqid } }),
    );
  },
} satisfies ThisType<RoomController>;
