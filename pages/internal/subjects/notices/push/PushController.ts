import { QZ_Global } from '#common/QZ_Global.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { fetchFromService, postAsUser } from '#common/remote.ts';
import { readStored, writeStored } from '#common/utils/storage.ts';
import { meetingTag, type ProbeAnswer, type PushData, type WorkerMessage } from '#contract/notices/push.ts';
import { desktopNotice } from '../desktop-notice.ts';
import serviceWorkerFile from './push-worker.ts?worker&url';

/** The page as the push controller asks it: what it shows need not be pushed. */
export interface PushHost {
  readonly lifetime: AbortSignal;
  /** Whether the project is open here, and its room connected. */
  showsProject?(projectId: string): boolean;
  showsLiveMeeting?(projectId: string): boolean;
  /** Whether this page raises the alerts of a dashboard, and is connected to them. */
  raisesAlerts(): boolean;
  /** The user has clicked a notification about the project that it shows. */
  clicked?(pushType: string | undefined, commentid: string): unknown;
}

const switchKey = 'qzWebPush';

/** `qz_main.pushController`: notifications on the desktop, also those that come while no window is open. */
export class PushController {
  readonly showNotification = desktopNotice;
  /** The service knows this browser, and pushes to it. */
  isSubscribed = false;
  /** Service and browser have them, as far as is known: a user who has switched them off had them before. */
  isOffered = !this.isEnabled();
  private webPushStarted = false;

  constructor(private readonly host: PushHost) {
    if (qz_main.PUBLIC) return;
    const { lifetime: signal } = host;
    navigator.serviceWorker?.addEventListener('message', (event) => this.listenForServiceWorker(event), { signal });
    navigator.serviceWorker?.startMessages();
    // Inside another site a page may neither ask nor subscribe.
    if (!isOwnSite()) return;
    const ask = () => needsPermission() && Notification.requestPermission().catch(() => {});
    // The editor keeps many clicks from bubbling.
    if (ask()) document.addEventListener('click', ask, { capture: true, once: true, signal });
    void this.setupWebPush();
  }

  isEnabled(): boolean {
    return readStored(switchKey) !== false;
  }

  /** Answers what has kept it from subscribing, in words for the user. */
  async setupWebPush(): Promise<string | undefined> {
    if (qz_main.PUBLIC || !isOwnSite() || this.webPushStarted || !this.isEnabled() || !QZ_UserSession.isSignedIn()) return undefined;
    if (!navigator.serviceWorker || !('PushManager' in window)) return 'This browser has no push notifications';
    this.webPushStarted = true;
    try {
      const { success, key } = await (await fetchFromService(addressOf('key'))).json();
      this.isOffered = Boolean(success && key);
      if (!this.isOffered) return 'Push notifications are not set up on this service';
      await navigator.serviceWorker.register(`${serviceWorkerFile}?${new URLSearchParams({ api: QZ_Global.getNodeServerURL() })}`);
      const { pushManager } = await navigator.serviceWorker.ready;
      const applicationServerKey = Uint8Array.fromBase64(key, { alphabet: 'base64url' });
      const subscription =
        (await pushManager.getSubscription()) ?? (await pushManager.subscribe({ userVisibleOnly: true, applicationServerKey }));
      const { endpoint, keys } = subscription.toJSON();
      if (endpoint && keys) await postAsUser(addressOf('subscribe'), { subscription: { endpoint, keys }, origin: location.origin });
      this.isSubscribed = true;
      return undefined;
    } catch {
      this.webPushStarted = false;
      return 'Push notifications could not be set up';
    }
  }

  async setPushEnabled(enabled: boolean): Promise<string | undefined> {
    writeStored(switchKey, enabled);
    this.webPushStarted = false;
    this.isSubscribed = false;
    if (enabled) return this.setupWebPush();
    await dropSubscription().catch(() => {});
    return undefined;
  }

  /** Shows that a meeting has begun. The notification stays until it is answered, and is silent: the board rings by itself. */
  async showMeetingNotification(projectId: string, title: string, body: string, fallback: () => unknown): Promise<void> {
    const path = new URL(location.href);
    path.searchParams.set('joinmeeting', '1');
    const data: PushData = { type: 'meeting-start', projectid: projectId, url: location.href, path: path.href };
    const look = { icon: 'favicon.ico', badge: 'favicon.ico', requireInteraction: true, silent: true, renotify: false };
    try {
      const registration = projectId && Notification.permission === 'granted' && (await findRegistration());
      if (registration) return await registration.showNotification(title, { ...look, body, tag: meetingTag(projectId), data });
    } catch {
      // If the system shows nothing, the page shows its own notice.
    }
    fallback();
  }

  async closeMeetingNotification(projectId: string): Promise<void> {
    if (projectId) await closeTagged(meetingTag(projectId));
  }

  isCoveringBoard(projectId: string | undefined, boardAlerts: boolean | undefined): boolean {
    return Boolean(projectId && boardAlerts && this.host.showsProject?.(projectId));
  }

  isCoveringPush({ projectid, type, boardAlerts, dashboardAlerts }: PushData): boolean {
    if (this.isCoveringBoard(projectid, boardAlerts)) return true;
    if (type === 'meeting-start' && projectid && document.hasFocus() && this.host.showsLiveMeeting?.(projectid)) return true;
    return Boolean(dashboardAlerts) && this.host.raisesAlerts();
  }

  /** A window in the background has raised a meeting's notification itself, under the same tag. */
  async dismissRedundantPush(data: PushData): Promise<void> {
    if (data.tag && this.isCoveringPush(data) && (data.type !== 'meeting-start' || document.hasFocus())) await closeTagged(data.tag);
  }

  private listenForServiceWorker({ data: message, source }: MessageEvent<WorkerMessage>): void {
    if (message.type === 'qz-push-shown') void this.dismissRedundantPush(message.data);
    else if (message.type === 'qz-notification-click') this.host.clicked?.(message.pushType, message.commentid);
    else if (message.type === 'qz-push-probe') {
      source?.postMessage({ id: message.id, covering: this.isCoveringPush({ ...message, type: message.pushType }) } satisfies ProbeAnswer);
    }
  }
}

const isOwnSite = () => [...(location.ancestorOrigins ?? [])].every((origin) => origin === location.origin);

const needsPermission = () => 'Notification' in window && Notification.permission !== 'granted';

const findRegistration = async () => navigator.serviceWorker?.getRegistration();

const addressOf = (name: string) => `${QZ_Global.getNodeServerURL()}/call/api/push/${name}`;

async function dropSubscription(): Promise<void> {
  const subscription = await (await findRegistration())?.pushManager.getSubscription();
  await subscription?.unsubscribe();
  if (subscription && QZ_UserSession.isSignedIn()) await postAsUser(addressOf('unsubscribe'), { endpoint: subscription.endpoint });
}

async function closeTagged(tag: string): Promise<void> {
  const shown = await findRegistration()
    .then((registration) => registration?.getNotifications({ tag }))
    .catch(() => []);
  for (const notification of shown ?? []) notification.close();
}

declare global {
  interface QZ_Main {
    pushController?: PushController;
  }
}
