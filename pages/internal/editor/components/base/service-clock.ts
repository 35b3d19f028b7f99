import type { IceServer } from '#contract/rooms/room.ts';
import type { RoomState } from '../../room/RoomState.ts';

/** How many samples a measurement takes, the pause between them and how long each may last, in milliseconds. */
const samples = 5;
const pause = 150;
const patience = 3000;
/** How long a measurement holds, in milliseconds. */
const quiet = 60_000;

/** The time that all windows agree on: that of the service. */
class Clock {
  /** Added to the clock of this machine it gives the service's, in milliseconds. */
  offset = 0;
  /** How long the answer took that says so. */
  rtt = 0;
  /** When that was; nothing before the first. */
  syncedAt: number | undefined;
  busy = false;
  /** Called with each new offset. */
  readonly subs: ((offset: number) => void)[] = [];

  /** Measures the offset when that is due. The answer comes later. */
  sync(): void {
    const socket = globalThis.qz_main?.rtc?.socket;
    const isFresh = this.syncedAt !== undefined && Date.now() - this.syncedAt < quiet;
    if (!this.busy && socket?.connected && !isFresh) void this.measure(socket);
  }

  private async measure(socket: Socket): Promise<void> {
    this.busy = true;
    let best: Sample | undefined;
    for (let taken = 0; taken < samples; taken++) {
      if (taken > 0) await new Promise((resolve) => setTimeout(resolve, pause));
      const sample = await take(socket);
      if (sample && (!best || sample.rtt < best.rtt)) best = sample;
    }
    this.busy = false;
    if (!best) return;
    this.offset = best.offset;
    this.rtt = best.rtt;
    this.syncedAt = Date.now();
    for (const tell of this.subs) {
      try {
        tell(this.offset);
      } catch {
        // The others hear of it all the same.
      }
    }
  }
}

type Socket = NonNullable<RoomState['socket']>;

interface Sample {
  readonly offset: number;
  readonly rtt: number;
}

/** Nothing for an answer that is no time, or that comes too late. */
function take(socket: Socket): Promise<Sample | undefined> {
  const sent = Date.now();
  return new Promise((resolve) => {
    const timer = setTimeout(resolve, patience);
    socket.emit('timesync', (time: unknown) => {
      clearTimeout(timer);
      const now = Date.now();
      const rtt = now - sent;
      resolve(typeof time === 'number' ? { rtt, offset: time + rtt / 2 - now } : undefined);
    });
  });
}

export const QZ_ArtifactClock = new Clock();

/** How long the peer-connection servers hold, in milliseconds: their passwords end some hours later. */
const holding = 3_600_000;
let known: readonly IceServer[] = [];
let knownSince = Number.NEGATIVE_INFINITY;

/** The direct connections between the windows that show an application, as it may use them. */
export const QZ_ArtifactPeers = {
  iceServers: (): readonly IceServer[] => known,
  /** Asks the service for them when that is due. */
  ask(): void {
    if (Date.now() - knownSince < holding) return;
    globalThis.qz_main?.rtc?.socket?.emit('iceservers', (servers) => {
      if (!Array.isArray(servers)) return;
      known = servers;
      knownSince = Date.now();
    });
  },
};
