import type { QZ_Image } from '#common/records/QZ_Image.ts';
import type { Point } from '#common/utils/geometry.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import type { DesignDocument, DesignElement } from '#contract/powerups/design.ts';
import { type ClipElement, clipLength, clipsApart, lengthFor, sceneDur, type WebClip } from '#contract/powerups/video.ts';
import { taskQueue } from '#contract/task-queue.ts';
import type { OneStep } from '#editor/model/undo/OneStep.ts';
import { editLater } from '../edit-later.ts';
import { autoZooms } from '../motion/recordings.ts';
import { scenes } from '../motion/scenes.ts';
import { pickFile } from '../pick-file.ts';
import type { QZ_VideoMaker_ID } from '../QZ_VideoMaker_ID.ts';
import { showStill } from './follow-videos.ts';
import { fetchWebVideo, readRecording } from './recording-of.ts';
import { fetchTrack } from './tracks.ts';

/** How recordings come into a video, and where they come nearer. */
export class Recordings {
  private readonly inTurn = taskQueue();
  /** The length of a recording, which shows in its properties. */
  private readonly length = Object.assign(document.createElement('p'), { className: 'qz-quiet is-wide video-note' });

  constructor(private readonly video: QZ_VideoMaker_ID) {}

  /** A video of the library, about a point of the scene. Several come in the order in which they were given. */
  add(image: Pick<QZ_Image, 'id' | 'name'>, at?: Point): Promise<unknown> {
    const recorded = readRecording({ image });
    return this.inTurn(async () => this.video.seedFromClip(await recorded, at)).catch(reportError);
  }

  /** Asks for one. */
  async pick(): Promise<void> {
    const image = await pickFile(this.video, 'Choose a video', 'video');
    if (image) await this.add(image);
  }

  /** Fetches those that an answer of the AI has named, into the same step. One that cannot be had leaves no empty place. */
  async addFromWeb(clips: readonly WebClip[], step: OneStep): Promise<void> {
    const { video } = this;
    for (const { id, url } of clips) {
      try {
        const library = await video.editor.use('imageController');
        if (!library || qz_main.FILEMODE) throw new Error('A local file takes no videos from the web.');
        const stored = await library.storeBeside(await fetchWebVideo(url));
        const recorded = await readRecording(stored);
        editLater(video, () => video.changeVideo('placeWebClip', { id, ...recorded }), step);
      } catch (error) {
        editLater(video, () => video.changeVideo('dropWebClip', { id }), step);
        display_ActionIndicator(`A video from the web could not be added: ${(error as Error).message}`, 6000);
      }
    }
  }

  /** Comes nearer wherever somebody has clicked, and shows that once. */
  async zoomOnClicks(id: string): Promise<void> {
    const { video } = this;
    const { events = '' } = this.find(id) ?? {};
    const track = events ? await fetchTrack(events) : undefined;
    const clip = this.find(id);
    if (!clip || video.isReadonly) return;
    if (!track) display_ActionIndicator('This recording has no click track. Record with Snipjar to get zooms on clicks.');
    else if (track.surface !== 'browser') display_ActionIndicator('Zooms on clicks work with recordings of a browser tab.');
    else {
      const fields = { id, screen: { ...clip.screen, zoom: true }, zooms: autoZooms(clip, track) };
      video.changeVideo('applyProps', { els: [fields] });
      video.playScene();
    }
  }

  /** Lets the scene that shows play as long as its recording. */
  fitScene(id: string): void {
    const { video } = this;
    const [clip, { page: scene }] = [this.find(id), video];
    if (!clip || !scene || video.isReadonly) return;
    if (!clipLength(clip)) {
      display_ActionIndicator('This recording has no length yet. Try again once it has loaded.');
      return;
    }
    const dur = lengthFor(clip);
    if (Math.abs(sceneDur(scene) - dur) <= 0.05) {
      display_ActionIndicator(`The scene already runs as long as the recording (${dur} s).`);
      return;
    }
    video.changeVideo('setScene', { id: scene.id, dur });
    display_ActionIndicator(`The scene now runs ${dur} s, as long as the recording.`);
  }

  /** Says where recordings went that the scene had no place for. */
  tell(els: unknown, before: DesignDocument): void {
    const { length } = clipsApart(before, els);
    if (length === 0) return;
    const isAdded = (this.video.document?.pages.length ?? 0) > before.pages.length;
    if (isAdded) display_ActionIndicator('A scene plays one video, so the copy has its own scene after this one.');
    else this.tellOfNoRoom(length);
  }

  tellOfNoRoom(count = 1): void {
    const lost = count === 1 ? 'another scene, so the recording was' : `${count} more scenes, so the recordings were`;
    display_ActionIndicator(`This video has no room for ${lost} left out.`);
  }

  /** Has those that are edited show their place at the playhead. */
  show(elements: readonly DesignElement[] = []): void {
    const { document, player, canvas, page } = this.video;
    const { t0 = 0 } = scenes(document)[document?.page ?? 0] ?? {};
    showStill(canvas.svg, elements, Math.max(0, player.t - t0), page?.els);
    for (const element of elements) if (element.type === 'clip' && this.length.isConnected) this.lengthOf(element);
  }

  /** Says how long one plays, and would with a trim that is only tried. */
  lengthOf(clip: ClipElement): HTMLElement {
    this.length.textContent = `Plays ${clipLength(clip).toFixed(1)} s.`;
    return this.length;
  }

  private find(id: string) {
    const element = this.video.page?.els.find((each) => each.id === id);
    return element?.type === 'clip' ? element : undefined;
  }
}
