interface Held {
  readonly token: string;
  /** The time at which it expires, in seconds since 1970. */
  readonly exp: number;
  readonly projectid: string;
}

/** How long before its end a token is renewed, in seconds. */
const margin = 300;
const now = () => Math.floor(Date.now() / 1000);

/** The window's one token for the maps of its project. */
export class MapToken {
  private held: Held | undefined;
  private fetching: Promise<void> | undefined;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly fetchToken: (projectId: string, signal: AbortSignal) => Promise<string>) {}

  /** Once a fetch that is on its way has ended; empty without a project, as in a local file. */
  async current(): Promise<string> {
    this.ensureMapToken();
    await this.fetching;
    return this.held?.projectid === openProjectId() ? (this.held?.token ?? '') : '';
  }

  /** Another one in the place of this, which was refused. */
  renew(refused: string): Promise<string> {
    if (this.held?.token === refused) this.held = undefined;
    return this.current();
  }

  /** Makes sure that a fresh token for the open project is held or on its way. */
  ensureMapToken(): void {
    const projectId = openProjectId();
    if (!projectId || this.fetching) return;
    if (this.held && this.held.exp > now() + margin && this.held.projectid === projectId) return;
    this.fetching = this.fetch(projectId).finally(() => {
      this.fetching = undefined;
    });
  }

  /** What fails leaves the token that is held; the next call tries again. */
  private async fetch(projectid: string): Promise<void> {
    const token = await this.fetchToken(projectid, AbortSignal.timeout(6000)).catch(() => '');
    const parts = token.split('.');
    const exp = parts.length === 4 ? Number.parseInt(parts[1] as string, 10) || 0 : 0;
    if (exp <= now()) return;
    this.held = { token, exp, projectid };
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.ensureMapToken(), Math.max(60, exp - now() - margin) * 1000);
  }
}

/** The id of the open project; empty in a local file. */
export const openProjectId = (): string => (qz_main.FILEMODE ? '' : (qz_main.editorController?.projectObj?.id ?? ''));
