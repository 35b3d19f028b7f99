/*
 * Leads the user from a status check through the GitHub sign-in to a list of repositories, and
 * hands the chosen one to the owner. cloudSetup() picks the stage from the service's answer;
 * githubConnect() waits for the browser, finishes the sign-in and begins again at cloudSetup().
 * What is shown sits in `cloud`, which set() replaces before it asks the owner to redraw.
 * `waiting` names the latest sign-in, so that the return of an older one is ignored.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { QZ_Global } from '#common/QZ_Global.ts';
import { fetchFromService } from '#common/remote.ts';
import { shell } from '#common/shell.ts';
import { keepKeysFromCanvas } from '#common/widgets/canvas-focus.ts';
import type { Repository } from '#contract/powerups/code-session/record.ts';
import { matchesSearch } from '#contract/search.ts';

type Stage = 'loading' | 'soon' | 'connect' | 'repos' | 'error';

interface Setup {
  readonly stage: Stage;
  readonly error?: string;
  readonly login?: string;
  readonly repos?: readonly Repository[];
}

/** What the service answers, by the operation. */
interface Answers {
  /**
   * A flag that is left out counts as false.
   */
  status: { readonly allowed?: boolean; readonly configured?: boolean; readonly connected?: boolean };
  repos: { readonly login?: string; readonly repos?: readonly Repository[] };
  start: { readonly url: string };
  finish: object;
}

/**
 * redraw() is called at every change of `cloud`, also when an answer arrives long after the click
 * that asked for it.
 */
interface Owner {
  readonly eid: string;
  readonly isReadonly: boolean;
  start(repo: Repository): void;
  redraw(): void;
}

/**
 * In milliseconds: a request is given up after one minute.
 */
const patience = 60_000;
/**
 * Limits the rows drawn, not the search: the filter runs over all repositories first, so one far
 * down the list is found by typing its name.
 */
const mostListed = 100;

/** Lets the user choose a repository in which an agent of the service works. */
export class CloudSetup {
  /** The last answer to whether such sessions are open to the user. */
  cloudAllowed: boolean | undefined;
  cloud: Setup & { readonly filter: string; readonly pick: string } = { stage: 'loading', filter: '', pick: '', login: '', repos: [] };
  /**
   * The random state of the latest sign-in. While it is set, the loading screen tells the user to
   * go to the browser.
   */
  private waiting = '';

  constructor(private readonly owner: Owner) {}

  /** The user's sign-in goes along; their password does not. Rejects with the words of the service, if it has any. */
  async githubApi<Name extends keyof Answers>(op: Name, args: object = {}): Promise<Answers[Name]> {
    const options = {
      method: 'POST',
      headers: { 'Content-Type': 'application/json; charset=UTF-8' },
      body: JSON.stringify(args),
      signal: AbortSignal.timeout(patience),
    };
    // The path starts with a slash, so it replaces any path that the server's URL has.
    const address = new URL(`/call/api/codesession/github/${op}`, QZ_Global.getNodeServerURL()).href;
    // A broken connection, the timeout and an unreadable body all become `undefined`, so the one
    // throw below covers them with an empty message.
    const response = await fetchFromService(address, options).catch(() => undefined);
    const answer = await response?.json().catch(() => undefined);
    // A good status is not enough: without a readable answer the call fails too.
    if (response?.ok && answer) return answer;
    throw new Error(typeof answer?.error === 'string' ? answer.error : '');
  }

  async cloudSetup(): Promise<void> {
    if (this.owner.isReadonly) return;
    this.post({ stage: 'loading' });
    try {
      const { allowed, configured, connected } = await this.githubApi('status');
      // Kept apart from the stage, which later steps overwrite. If the request fails, the previous
      // answer stays.
      this.cloudAllowed = allowed === true;
      // The order matters: `allowed` comes before `configured`, and both before `connected`. With
      // the first two true and the third missing, the user is asked to connect.
      if (!allowed) this.post({ stage: 'soon' });
      else if (!configured) this.post({ stage: 'error', error: 'Cloud sessions are not set up on this server yet.' });
      else if (connected) await this.loadRepos();
      else this.post({ stage: 'connect' });
    } catch (error) {
      this.fail(error, 'Could not reach Quazel. Try again.');
    }
  }

  async loadRepos(): Promise<void> {
    this.post({ stage: 'loading' });
    try {
      const { login = '', repos = [] } = await this.githubApi('repos');
      this.post({ stage: 'repos', login, repos });
    } catch (error) {
      // Goes to `connect` instead of `error`, so that the message stands above the button for
      // connecting and not above one for trying again.
      this.fail(error, 'GitHub did not answer. Connect again.', 'connect');
    }
  }

  /** Connects GitHub in the user's own browser, which comes back to this machine. */
  async githubConnect(): Promise<void> {
    const state = crypto.randomUUID();
    // A new attempt replaces one that is still waiting, whose browser is no longer expected.
    if (this.waiting) void shell.forgetBrowser(this.waiting);
    this.waiting = state;
    try {
      // The wait is set up before the page opens, since its result tells the service, as `back`,
      // where the browser should return.
      const { url } = await this.githubApi('start', { compid: this.owner.eid, back: await shell.awaitBrowser(state) });
      await shell.openInSystemBrowser(url);
    } catch (error) {
      this.fail(error, 'Could not start GitHub sign-in.');
      return;
    }
    // A failed wait gives an empty address, which leads to an empty claim and so to the error
    // stage.
    const address = await shell.browserCameBack(state).catch(() => '');
    // A newer attempt began during the wait and now owns the screen.
    if (this.waiting !== state) return;
    // Cleared before the next stages, so that their loading screen says `One moment…` and no
    // longer points to the browser.
    this.waiting = '';
    const claim = address ? (new URL(address).searchParams.get('ticket') ?? '') : '';
    await this.githubConnected({ ok: claim !== '', state, claim });
  }

  async githubConnected({ ok, state, claim }: { readonly ok: boolean; readonly state: string; readonly claim: string }): Promise<void> {
    const problem = 'GitHub could not be connected. Try again.';
    if (!ok) {
      this.post({ stage: 'error', error: problem });
      return;
    }
    try {
      await this.githubApi('finish', { state, claim });
    } catch (error) {
      this.fail(error, problem);
      return;
    }
    // Asks for the status again instead of assuming success, so the service's answer decides what
    // comes next.
    await this.cloudSetup();
  }

  renderCloudSetup(): TemplateResult | typeof nothing {
    const { stage, error, login } = this.cloud;
    const connect = html`<button class="qz-btn" @click=${() => this.githubConnect()}>Connect GitHub</button>`;
    const again = html`<button class="qz-btn" @click=${() => this.cloudSetup()}>Try again</button>`;
    // Functions, so that only the screen of the current stage is built; list() does not run for
    // the others.
    const screens: Readonly<Record<Stage, () => unknown>> = {
      loading: () => html`<p class="code-line" role="status">${this.waiting ? 'Sign in to GitHub in your browser' : 'One moment…'}</p>`,
      soon: () => html`<p class="code-line">Soon also in the cloud, on a repository of yours.</p>`,
      connect: () => html`<p class="code-line">Or have it work in the cloud, on a repository of yours.</p>${problem(error)}${connect}`,
      repos: () => html`<p class="code-line">Or have it work in the cloud, as ${login} on GitHub.</p>${this.list()}`,
      error: () => html`${problem(error)}${again}`,
    };
    return html`<div class="code-cloud">${screens[stage]()}</div>`;
  }

  private list(): TemplateResult {
    const { repos = [], filter, pick } = this.cloud;
    // Only the search uses the trimmed text. The field gets the filter as typed, or a space at the
    // end would vanish while typing.
    const wanted = filter.trim();
    const shown = repos.filter(({ fullName }) => matchesSearch(fullName, wanted)).slice(0, mostListed);
    // Looked up among all repositories, so a pick that the filter hides can still be started. One
    // that a reload no longer brings disables the button.
    const picked = repos.find(({ fullName }) => fullName === pick);
    const row = ({ fullName }: Repository) => html`<button
      class="qz-row"
      role="option"
      aria-selected=${fullName === pick}
      @click=${() => this.set({ pick: fullName })}
    >
      ${icon('code')}<span class="qz-clip">${fullName}</span>
    </button>`;
    const write = ({ currentTarget }: Event) => this.set({ filter: (currentTarget as HTMLInputElement).value });
    return html`<input class="qz-field" type="search" placeholder="Find a repository" aria-label="Find a repository" .value=${filter} @input=${write} @keydown=${keepKeysFromCanvas} />
      <div class="qz-scroll code-repositories" role="listbox" aria-label="Repositories">
        ${shown.length > 0 ? shown.map(row) : html`<p class="code-line">No repository has this name.</p>`}
      </div>
      <button class="qz-btn" ?disabled=${!picked} @click=${() => picked && this.owner.start(picked)}>Start in the cloud</button>`;
  }

  /** Shows a stage. Without `repos` the earlier list stays; what the user has typed and picked always does. */
  private post({ stage, error = '', login, repos }: Setup): void {
    // An error that is not given becomes empty, so an old message disappears with the next stage.
    // `login` is taken over only together with `repos`.
    this.set({ stage, error, ...(repos && { repos, login: login ?? '' }) });
  }

  private fail(error: unknown, otherwise: string, stage: Stage = 'error'): void {
    // githubApi() throws an empty message when the service gave no words, and the caller's own
    // text then takes its place.
    this.post({ stage, error: (error as Error).message || otherwise });
  }

  private set(fields: Partial<CloudSetup['cloud']>): void {
    this.cloud = { ...this.cloud, ...fields };
    this.owner.redraw();
  }
}

/**
 * Empty text draws nothing, so screens can call it without checking. It is used inside methods
 * only, which run after the module has been evaluated, so it may stand below them.
 */
const problem = (text = ''): unknown => (text ? html`<p class="code-error" role="alert">${text}</p>` : nothing);
