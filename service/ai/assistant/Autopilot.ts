import type { PilotCall } from '#contract/ai/autopilot.ts';
import type { RoomSocket } from '../../rooms/Rooms.ts';
import type { Service } from '../../Service.ts';
import { Requests } from '../Requests.ts';
import { steer } from './steer.ts';

/** Decides what the autopilot of a window does next. The window does it, and asks the user where that has to be allowed. */
export class Autopilot {
  /** What is being decided, by window and run. */
  private readonly deciding = new Map<string, string>();

  constructor(private readonly service: Service) {}

  async take(socket: RoomSocket, call: PilotCall & { readonly reqid: string }): Promise<void> {
    const requests = this.service.use(Requests);
    const run = `${socket.id} ${call.runId}`;
    if (call.op === 'end') {
      requests.cancel(socket, this.deciding.get(run) ?? '');
      return;
    }
    this.deciding.set(run, call.reqid);
    await requests.answer(socket, 'autopilot', { reqid: call.reqid, prompt: call.goal }, async (asking) => ({
      data: { action: await steer(asking, call) },
    }));
    if (this.deciding.get(run) === call.reqid) this.deciding.delete(run);
  }
}
