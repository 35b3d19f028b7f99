import { withOperations } from '#common/with-operations.ts';
import { artifactLibraryOperations } from '../generating/artifact-library.ts';
import { askingOperations } from '../generating/asking.ts';
import { connectedAppOperations } from '../generating/connected-apps.ts';
import { personaOperations } from '../generating/personas.ts';
import { serviceCallOperations } from '../generating/service-calls.ts';
import { announcingOperations } from './announcing.ts';
import { bannerOperations } from './banners.ts';
import { connectingOperations } from './connecting.ts';
import { draggingOperations } from './dragging.ts';
import { editOperations } from './edits.ts';
import { roomFetchingOperations } from './fetching.ts';
import { editFollowingOperations } from './following.ts';
import { workKeepingOperations } from './keeping.ts';
import { lockOperations } from './locks.ts';
import { meanwhileOperations } from './meanwhile.ts';
import { presenceOperations } from './presence.ts';
import { RoomState } from './RoomState.ts';
import { relayingOperations } from './relaying.ts';
import { roleOperations } from './roles.ts';
import { setBackOperations } from './set-back.ts';
import { settlingOperations } from './settling.ts';

/** The window's place in the room of its project, `qz_main.rtc`. Each topic is one file beside this. */
export class RoomController extends withOperations(
  RoomState,
  connectingOperations,
  presenceOperations,
  roleOperations,
  editFollowingOperations,
  roomFetchingOperations,
  editOperations,
  workKeepingOperations,
  meanwhileOperations,
  setBackOperations,
  settlingOperations,
  relayingOperations,
  draggingOperations,
  announcingOperations,
  lockOperations,
  bannerOperations,
  askingOperations,
  serviceCallOperations,
  personaOperations,
  artifactLibraryOperations,
  connectedAppOperations,
) {}
