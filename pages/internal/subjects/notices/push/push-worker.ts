/*
 * Binds the events of the service worker to a single PushWorker, which holds the open probes
 * between them.
 */
import { PushWorker, type WorkerScope } from './PushWorker.ts';

interface WorkerEvent {
  readonly data: { json(): never } | null;
  readonly notification: Notification;
  readonly oldSubscription: PushSubscription | null;
  waitUntil(work: Promise<unknown>): void;
}

const scope = self as unknown as WorkerScope & { skipWaiting(): Promise<void> };
const worker = new PushWorker(scope);

/** The worker lives until the work is done. */
function on(type: string, work: (event: WorkerEvent) => Promise<unknown>): void {
  addEventListener(type, (event) => (event as Event & WorkerEvent).waitUntil(work(event as Event & WorkerEvent)));
}

// A new worker takes over without waiting for the windows of the old one to close.
on('install', () => scope.skipWaiting());
// A push without data still shows a notice, under the default title.
on('push', ({ data }) => worker.push(data?.json() ?? {}));
on('notificationclick', ({ notification }) => worker.click(notification));
on('pushsubscriptionchange', ({ oldSubscription }) => worker.renew(oldSubscription));
// Needs no waitUntil: takeAnswer is done at once, and the push that waits for it keeps the worker
// alive.
addEventListener('message', ({ data }) => worker.takeAnswer(data));
