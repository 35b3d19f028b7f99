/*
 * Asks for a feed address, fetches the feed through a proxy and lets a worker turn its text into
 * events. The dialog keeps the address and a busy flag in its closure, and both its body and its
 * footer are redrawn from them. `readFeed` answers with a list, or with undefined after a failure,
 * and the dialog uses that difference to choose its message. Closing the dialog aborts its
 * lifetime, which stops the request and the worker together.
 */
import { html, nothing } from 'lit';
import { fetchFromService } from '#common/remote.ts';
import { openDialog } from '#common/widgets/dialog.ts';
import { notice } from '#common/widgets/notice.ts';
import { busyLine } from '#common/widgets/progress.ts';
import { alert } from '#common/widgets/questions.ts';
import type { FeedEvent } from '#contract/powerups/calendar.ts';

/** In milliseconds, for fetching a feed and reading it. */
const patience = 45_000;

/** Asks for the address of a feed, and stays open until its events have come. `take` gets none for an address that has failed. */
export function showICalSyncDialog(known: string, take: (url: string, events: FeedEvent[]) => void): Promise<void> {
  let url = known;
  let isBusy = false;
  return openDialog({
    title: 'Sync with iCal',
    width: 480,
    // The input gets `known` as its starting attribute and not the changing `url`, so redrawing
    // does not overwrite what the user types. While the feed is being read the input is read-only,
    // so the address handed to `take` is the one that was fetched.
    body: (dialog) => {
      const write = ({ currentTarget }: Event) => {
        url = (currentTarget as HTMLInputElement).value.trim();
        dialog.redraw();
      };
      return html`<label class="qz-label">
          Address of the feed
          <span class="qz-field is-large"><input type="url" aria-label="Address of the feed" autofocus placeholder="https://example.com/calendar.ics" value=${known} ?readonly=${isBusy} @input=${write} /></span>
          <small class="qz-quiet">Its events are added to this calendar. Syncing again updates them.</small>
        </label>
        ${isBusy ? busyLine('Reading the feed') : nothing}`;
    },
    footer: (dialog) => {
      const sync = async () => {
        // Drawn at once, this disables the Sync button, so a second read cannot start beside the
        // first.
        isBusy = true;
        dialog.redraw();
        const events = await readFeed(url, dialog.lifetime);
        // The user closed the dialog during the read, so nothing is handed over and no message
        // appears.
        if (dialog.lifetime.aborted) return;
        isBusy = false;
        dialog.redraw();
        // Comes before the checks, so the address reaches the caller even when the read failed or
        // found nothing. In both cases the dialog stays open for another try.
        take(url, events ?? []);
        if (!events) return alert('Failed to sync with iCal. Please check the URL and try again.');
        if (events.length === 0) return alert('No events found in the iCal file.');
        dialog.close();
        const news = `Imported ${events.length} events from iCal`;
        console.info(news);
        notice(news);
      };
      return html`<button class="qz-btn is-large" @click=${() => dialog.close()}>Cancel</button>
        <button class="qz-btn is-main is-large" ?disabled=${isBusy || !url} @click=${sync}>Sync</button>`;
    },
  });
}

/** A worker reads it, which can be stopped: a rule that no day fulfils is searched for ever. */
async function readFeed(url: string, lifetime: AbortSignal): Promise<FeedEvent[] | undefined> {
  // One limit covers both steps: if fetching takes 40 seconds, 5 are left for the worker.
  const signal = AbortSignal.any([lifetime, AbortSignal.timeout(patience)]);
  const worker = new Worker(new URL('./feed-worker.ts', import.meta.url), { type: 'module' });
  const read = async () => {
    // Encoding keeps the feed address a single parameter. A bare `&` inside it would end `url`
    // early and start another parameter.
    const response = await fetchFromService(`icalproxy.jsp?url=${encodeURIComponent(url)}`, { signal });
    if (!response.ok) throw new Error(await response.text());
    worker.postMessage(await response.text());
  };
  try {
    // The `await` matters: without it `finally` would terminate the worker before it could answer,
    // and a rejection would pass by the `catch`.
    return await new Promise((resolve, reject) => {
      // The worker knows nothing of the signal, so an abort has to reject the promise here;
      // `finally` then ends the worker even in the middle of a search.
      signal.onabort = () => reject(signal.reason);
      worker.onmessage = ({ data }) => resolve(data);
      worker.onerror = (event) => {
        // Keeps the browser from reporting the error as uncaught, since it is logged below.
        event.preventDefault();
        reject(event.message);
      };
      // The promise waits for the worker's message, not for `read`, so a failed request must be
      // passed on or it would stay pending until the time limit.
      read().catch(reject);
    });
  } catch (error) {
    // Closing the dialog is no error and is not logged, whereas running out of time is.
    if (!lifetime.aborted) console.warn('Error syncing iCal:', error);
    return undefined;
  } finally {
    worker.terminate();
  }
}
