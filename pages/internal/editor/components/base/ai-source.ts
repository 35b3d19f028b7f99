import type { FileAsking } from '../../generating/FileAsking.ts';
import type { RoomController } from '../../room/RoomController.ts';

/** Where this window asks the AI: in the room of its project; in a file of this machine, the user's own agent. */
export const aiSource = (): RoomController | FileAsking | undefined => qz_main.rtc ?? qz_main.fileAsking;

declare global {
  interface QZ_Main {
    /** Of a local file that an agent can work on. */
    fileAsking?: FileAsking;
  }
}
