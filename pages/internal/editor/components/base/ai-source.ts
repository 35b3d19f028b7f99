import type { FileAsking } from '../../generating/FileAsking.ts';
import type { RoomController } from '../../room/RoomController.ts';

/** The source of AI answers for this window: the room of its project, or in a local file the user's own agent. */
export const aiSource = (): RoomController | FileAsking | undefined => qz_main.rtc ?? qz_main.fileAsking;

declare global {
  interface QZ_Main {
    /** Asks the user's own agent about a local file. */
    fileAsking?: FileAsking;
  }
}
