/*
 * Relays TCP connections from a local port of its own to the service, so that a test can break or
 * delay them while the service runs on. Each accepted connection is paired with one to the
 * service, and both ends sit in one set, which a cut destroys.
 */
import { once } from 'node:events';
import { type AddressInfo, connect, createServer, type Server, type Socket } from 'node:net';
import { Transform } from 'node:stream';

/** The network between one window and the service, which a test can take away. */
export class Wire {
  private readonly sockets = new Set<Socket>();
  private isCut = false;
  /** By how much each piece comes later, either way, in milliseconds. */
  lag = 0;

  private constructor(
    private readonly server: Server,
    private readonly port: number,
  ) {
    server.on('connection', (near) => this.join(near));
  }

  static async to(service: string): Promise<Wire> {
    const server = createServer().listen(0, '127.0.0.1');
    await once(server, 'listening');
    return new Wire(server, Number(new URL(service).port));
  }

  get url(): string {
    return `http://localhost:${(this.server.address() as AddressInfo).port}/`;
  }

  cut(): void {
    this.isCut = true;
    for (const socket of this.sockets) socket.destroy();
  }

  /**
   * Only new connections get through again; those that the cut destroyed stay gone.
   */
  mend(): void {
    this.isCut = false;
  }

  close(): void {
    this.cut();
    this.server.close();
  }

  private join(near: Socket): void {
    if (this.isCut) {
      near.destroy();
      return;
    }
    const far = connect(this.port, '127.0.0.1');
    for (const [one, other] of [
      [near, far],
      [far, near],
    ] as const) {
      this.sockets.add(one);
      one.on('error', () => {});
      one.on('close', () => {
        this.sockets.delete(one);
        other.destroy();
      });
      // The next piece is taken only after `pass`, which keeps the order but adds up the delays:
      // at a lag of 50, three pieces that arrive together leave after about 50, 100 and 150 ms.
      const late = new Transform({ transform: (piece, _encoding, pass) => void setTimeout(pass, this.lag, null, piece) });
      one.pipe(late).pipe(other);
    }
  }
}
