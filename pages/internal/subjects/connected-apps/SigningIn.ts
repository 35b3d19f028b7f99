import { problemText } from '#common/problems.ts';
import { shell } from '#common/shell.ts';
import { counted } from '#common/utils/amounts.ts';
import { inNextFrame } from '#common/utils/next-frame.ts';
import type { AutomationAnswers, AutomationFields } from '#contract/automations/calls.ts';
import type { App } from '#contract/automations/catalogue.ts';

/** The way on which a window asks the service. Both ways lead to the same sign-ins. */
export type AskSignIns = <Name extends 'connect' | 'check' | 'disconnect'>(
  name: Name,
  fields: AutomationFields<Name>,
) => Promise<AutomationAnswers[Name]>;

/** The message in the row of an app. */
export interface Message {
  readonly busy?: string;
  /** The user can stop what the message is about. */
  readonly isConnecting?: true;
  readonly text?: string;
  readonly error?: string;
  /** The text is true as long as the app is connected, or is not. */
  readonly isConnected?: boolean;
}

/** Signs the user in to apps and out of them. Whoever lists the apps extends it. */
export abstract class SigningIn {
  /** The app whose form shows. */
  form = '';
  /** What is typed there, until it is sent. */
  typed: Readonly<Record<string, string>> = {};
  /** A field that has to be filled in. */
  missing = '';
  /** The app that the user may want to disconnect. */
  leaving = '';
  readonly messages = new Map<string, Message>();
  /** How often the user has tried each app: only the latest attempt is told of. */
  private readonly attempts = new Map<string, number>();
  /** Names the sign-in to each app for which a browser is out. */
  private readonly browsers = new Map<string, string>();

  abstract readonly all: readonly App[];
  protected abstract readonly ask: AskSignIns;
  abstract redraw(): void;
  /** Lists the apps anew. */
  protected abstract reload(): Promise<unknown>;

  openForm(id: string): void {
    this.form = id;
    this.typed = {};
    this.missing = '';
    this.messages.delete(id);
    this.redraw();
    inNextFrame(() => document.querySelector<HTMLElement>('.app-key input')?.focus());
  }

  closeForm(): void {
    this.form = '';
    this.typed = {};
    this.missing = '';
    this.redraw();
  }

  write(key: string, value: string): void {
    this.typed = { ...this.typed, [key]: value };
    if (this.missing === key && value.trim()) this.missing = '';
    this.redraw();
  }

  submit({ id, form = [] }: App): void {
    const filled = form.flatMap(({ key }) => (this.typed[key]?.trim() ? [[key, this.typed[key].trim()]] : []));
    const fields: Record<string, string> = Object.fromEntries(filled);
    this.missing = form.find(({ key, required }) => required && !fields[key])?.key ?? '';
    this.redraw();
    if (this.missing) {
      inNextFrame(() => document.querySelector<HTMLElement>('.app-key [aria-invalid="true"]')?.focus());
      return;
    }
    this.closeForm();
    void this.connectKey(id, fields);
  }

  /** Shows the form of the app, or sends the user to its own page. */
  connect({ id, signIn }: App): void {
    if (signIn) void this.connectPage(id);
    else this.openForm(id);
  }

  async connectKey(id: string, initParams: Readonly<Record<string, string>>): Promise<void> {
    const isLatest = this.begin(id);
    const name = this.nameOf(id);
    this.say(id, { busy: `Checking the key with ${name}`, isConnecting: true });
    try {
      const answer = await this.ask('connect', { appId: id, initParams });
      if (isLatest() && 'resumed' in answer) await this.connected(id, answer.resumed);
    } catch {
      if (isLatest()) this.say(id, { error: `${name} did not accept that. Check the key and try again.` });
    }
  }

  /** The user signs in on the app's page, in a browser that comes back to this machine. */
  private async connectPage(id: string): Promise<void> {
    const app = this.all.find((each) => each.id === id);
    if (!app || app.signIn === 'none') return;
    const { name } = app;
    const isLatest = this.begin(id);
    this.say(id, { busy: `Sign in to ${name} in your browser`, isConnecting: true });
    const state = crypto.randomUUID();
    this.browsers.set(id, state);
    try {
      const answer = await this.ask('connect', { appId: id, initParams: {}, back: await shell.awaitBrowser(state) });
      if (!isLatest() || !('url' in answer)) return;
      await shell.openInSystemBrowser(answer.url);
      const address = await shell.browserCameBack(state);
      if (!isLatest()) return;
      const ticket = address && new URL(address).searchParams.get('ticket');
      if (!ticket) return this.say(id, { error: `You have not finished signing in to ${name}. Try again.` });
      const { connected, resumed = 0, error = '' } = await this.ask('check', { appId: id, ticket });
      if (!isLatest()) return;
      if (connected) await this.connected(id, resumed);
      else this.say(id, { error: `${name} is not connected. ${error}` });
    } catch (error) {
      if (isLatest()) this.say(id, { error: problemText(error) });
    }
  }

  /** Ends what is under way for this app. */
  private begin(id: string): () => boolean {
    const attempt = (this.attempts.get(id) ?? 0) + 1;
    this.attempts.set(id, attempt);
    const browser = this.browsers.get(id);
    if (browser) void shell.forgetBrowser(browser);
    this.browsers.delete(id);
    return () => attempt === this.attempts.get(id);
  }

  cancel(id: string): void {
    this.begin(id);
    this.messages.delete(id);
    // The app may have accepted the user by then.
    void this.reload();
    this.redraw();
  }

  protected async connected(id: string, resumed: number): Promise<void> {
    const goesOn = resumed > 0 ? ` ${counted(resumed, 'automation')} on again.` : '';
    await this.reload().catch(() => {});
    this.say(id, { text: `${this.nameOf(id)} is connected.${goesOn}`, isConnected: true });
  }

  async disconnect(id: string): Promise<void> {
    this.leaving = '';
    const name = this.nameOf(id);
    this.say(id, { busy: 'Disconnecting' });
    try {
      const { paused } = await this.ask('disconnect', { appId: id });
      await this.reload();
      this.say(id, {
        text: `${name} is disconnected.${paused > 0 ? ` ${counted(paused, 'automation')} paused.` : ''}`,
        isConnected: false,
      });
    } catch {
      this.say(id, { error: `Could not disconnect ${name}. Try again.` });
    }
  }

  messageOf({ id, connected = false }: App): Message {
    const message = this.messages.get(id) ?? {};
    return (message.isConnected ?? connected) === connected ? message : {};
  }

  private nameOf(id: string): string {
    return this.all.find((app) => app.id === id)?.name ?? 'The app';
  }

  private say(id: string, message: Message): void {
    this.messages.set(id, message);
    this.redraw();
  }
}
