/*
 * Does the work of a service worker for push messages, with its surroundings passed in so that it
 * also runs outside one. A push first asks the open windows whether they cover it, and becomes a
 * notification if none says so in time. The question waits in a map under its id until takeAnswer
 * or the timer settles it. A click on the notification leads to a fitting window or opens a new
 * one, and renew replaces a lapsed subscription at the service.
 */
import type { ProbeAnswer, PushData, WorkerMessage } from '#contract/notices/push.ts';

/** The surroundings of the worker, as far as it uses them. */
export interface WorkerScope {
  readonly location: { readonly href: string };
  readonly registration: Pick<ServiceWorkerRegistration, 'scope' | 'showNotification' | 'pushManager'>;
  readonly clients: {
    matchAll(options: { type: 'window'; includeUncontrolled: true }): Promise<readonly WindowClient[]>;
    openWindow(address: string): Promise<unknown>;
  };
}

export interface WindowClient {
  readonly url: string;
  postMessage(message: WorkerMessage): void;
  focus(): Promise<unknown>;
}

/** In milliseconds. */
const probeTime = 300;

/** Shows what is pushed, unless a window shows it already. It knows of windows only what they answer. */
export class PushWorker {
  /**
   * Open questions by id. A settled one is removed, so a late answer finds nothing and is dropped.
   */
  private readonly probes = new Map<string, (isCovering: boolean) => void>();

  constructor(private readonly scope: WorkerScope) {}

  async push(data: PushData): Promise<void> {
    if (await this.anyClientCovering(data)) return;
    const { title = 'Quazel', body, tag, type, projectid, commentid, url, path } = data;
    // What click reads back later from the notification's data.
    const kept = { type, projectid, commentid, url, path };
    await this.scope.registration.showNotification(title, {
      body,
      tag,
      icon: 'favicon.ico',
      requireInteraction: type === 'meeting-start',
      data: kept,
    });
    // A window that had not answered in time may still show the message itself: it then closes this notice.
    for (const client of await this.windowClients()) client.postMessage({ type: 'qz-push-shown', data });
  }

  /**
   * One yes settles it at once; a no needs every window or the end of the time. Of three windows,
   * a first no leaves 2 awaited, and a yes then resolves true without the third.
   */
  async anyClientCovering({ projectid, type: pushType, boardAlerts = false, dashboardAlerts = false }: PushData): Promise<boolean> {
    const windows = await this.windowClients();
    if (windows.length === 0) return false;
    // Pushes can overlap, and each must count only its own answers.
    const id = `${Date.now()}:${Math.random()}`;
    let awaited = windows.length;
    return new Promise((resolve) => {
      const finish = (isCovered: boolean) => {
        this.probes.delete(id);
        clearTimeout(timer);
        resolve(isCovered);
      };
      const timer = setTimeout(finish, probeTime, false);
      // Registered before the probes go out, so no answer can come too early. A yes skips the
      // countdown.
      this.probes.set(id, (isCovering) => (isCovering || --awaited === 0) && finish(isCovering));
      for (const client of windows) client.postMessage({ type: 'qz-push-probe', id, projectid, pushType, boardAlerts, dashboardAlerts });
    });
  }

  takeAnswer(answer: ProbeAnswer | null): void {
    // Anything but a plain true counts as a no.
    if (answer) this.probes.get(answer.id)?.(answer.covering === true);
  }

  async click(notification: Pick<Notification, 'close' | 'data'>): Promise<void> {
    notification.close();
    const { type: pushType, projectid, commentid = '', url, path }: PushData = notification.data ?? {};
    // A window on the project wins; one at the notice's exact address is looked for only if there
    // is none.
    const [client = (await this.windowClients()).find((each) => each.url === url)] = await this.windowsOnProject(projectid);
    if (client) {
      client.postMessage({ type: 'qz-notification-click', pushType, projectid, commentid });
      await client.focus();
      return;
    }
    const { scope } = this.scope.registration;
    const address = path ? URL.parse(path, scope) : null;
    // A push opens our own pages and no others.
    if (address?.href.startsWith(scope)) await this.scope.clients.openWindow(address.href);
  }

  /**
   * The new subscription reuses the old one's key, so without that nothing is done. The old
   * endpoint goes along to tell the service which entry is replaced.
   */
  async renew(old: PushSubscription | null | undefined): Promise<void> {
    const applicationServerKey = old?.options.applicationServerKey;
    if (!old || !applicationServerKey) return;
    try {
      const renewed = await this.scope.registration.pushManager.subscribe({ userVisibleOnly: true, applicationServerKey });
      const { endpoint, keys } = renewed.toJSON();
      const body = JSON.stringify({ oldEndpoint: old.endpoint, oldAuth: old.toJSON().keys?.auth, subscription: { endpoint, keys } });
      const headers = { 'Content-Type': 'application/json; charset=UTF-8' };
      const response = await fetch(`${this.nodeBase()}/call/api/push/rotate`, { method: 'POST', headers, body });
      // A reply without a success field passes; only an explicit false is a refusal. The error
      // ends in the catch below, so renew does not reject for it.
      if (!response.ok || (await response.json()).success === false) throw new Error('The service has refused it.');
    } catch (error) {
      console.error(`[qzpush] resubscribe FAILED: ${(error as Error).message}`);
    }
  }

  private windowClients(): Promise<readonly WindowClient[]> {
    return this.scope.clients.matchAll({ type: 'window', includeUncontrolled: true });
  }

  private async windowsOnProject(projectid: string | undefined): Promise<WindowClient[]> {
    // Without a project id nothing matches, not even a window without the parameter: get answers
    // null there, which is not undefined.
    return (await this.windowClients()).filter(({ url }) => new URL(url).searchParams.get('project') === projectid);
  }

  /** The page that registers the worker writes it into the worker's address. */
  private nodeBase(): string | null {
    return new URL(this.scope.location.href).searchParams.get('api');
  }
}
