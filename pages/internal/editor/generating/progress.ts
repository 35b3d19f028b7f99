import type { GenerationProgress } from '#contract/rooms/replies.ts';
import { tellStep } from '../components/base/converting.ts';
import type { QZ_Component } from '../model/QZ_Component.ts';
import type { RoomController } from '../room/RoomController.ts';

/** A component that shows itself how far its content is. */
interface Noting extends QZ_Component {
  onGenProgress?(progress: GenerationProgress): void;
}

/** Shows how far something is that this window has asked for, and that takes long. */
export function hearProgress(room: RoomController): void {
  const { socket, editor } = room;
  socket?.on('comp-gen-progress', (progress) => {
    const component: Noting | null = progress.sessionID === room.sessionID ? editor.getComponentById(progress.compid) : null;
    if (component?.onGenProgress) component.onGenProgress(progress);
    else if (component && progress.caption) tellStep(editor, component, progress.caption);
  });
  socket?.on('ai-multiboard-progress', (_name, { sessionID, done, total }) => {
    const { conversation } = qz_main.hvoController ?? {};
    if (sessionID !== room.sessionID || !conversation?.thinking) return;
    conversation.toolLabel = `Generated ${done} of ${total} items…`;
    conversation.changed();
  });
}
