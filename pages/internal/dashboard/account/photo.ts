/*
 * Changes the profile photo from a menu: a picture from a file or the camera is cropped and
 * uploaded, or the present photo is removed. Both sources answer an `ImageBitmap`, or undefined
 * when there is none, so one path serves them. After the service has taken a change,
 * `updateProfileImage` redraws the dashboard and the account dialog.
 */
import { html } from 'lit';
import { QZ_AccountManager } from '#common/managers.ts';
import { tellProblem } from '#common/problems.ts';
import { getMD5 } from '#common/utils/addresses.ts';
import { pickFiles } from '#common/utils/pick-files.ts';
import { openDialog } from '#common/widgets/dialog.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { busyLine } from '#common/widgets/progress.ts';
import { alert, confirm } from '#common/widgets/questions.ts';
import type { AccountController } from './AccountController.ts';
import { cropPhoto } from './crop-photo.ts';

export function openPhotoMenu(account: AccountController, { currentTarget }: Event): void {
  // Wraps a source of pictures into a menu action. An undefined picture or an undefined crop ends
  // it without an upload.
  const use = (take: () => Promise<ImageBitmap | undefined>) => async () => {
    const picture = await take();
    const dataURI = picture && (await cropPhoto(picture));
    // A bitmap holds its pixels until it is closed. This waits for the cropping, which still needs
    // them.
    picture?.close();
    if (dataURI) await uploadProfilePhoto(account, dataURI).catch(tellProblem);
  };
  openMenu(currentTarget as HTMLElement, [
    { label: 'Choose a picture…', icon: 'photo', run: use(choosePicture) },
    { label: 'Take a photo…', icon: 'camera', run: use(openWebcam) },
    'line',
    { label: 'Remove photo', icon: 'trash', run: () => void removeProfilePhoto(account).catch(tellProblem) },
  ]);
}

async function choosePicture(): Promise<ImageBitmap | undefined> {
  const [file] = await pickFiles({ accept: 'image/*' });
  if (!file) return undefined;
  // Decoding fails for a file that is no picture, whatever its type says. The user is told, and
  // the result is undefined, as if nothing had been picked.
  return createImageBitmap(file).catch(async () => void (await alert('This file is not a picture', { detail: file.name })));
}

/** The camera runs only while its dialog is open. Answers the middle square of what it sees. */
async function openWebcam(): Promise<ImageBitmap | undefined> {
  const video = Object.assign(document.createElement('video'), { className: 'account-camera', muted: true });
  const camera = navigator.mediaDevices.getUserMedia({ video: { width: 320, height: 240 } });
  let content: unknown = busyLine('Starting the camera');
  // Never rejects: it gives the playing video, or a message when the camera is refused, missing or
  // cannot play.
  const started = camera
    .then((stream) => Object.assign(video, { srcObject: stream }).play())
    .then(
      () => video,
      () => html`<p class="qz-quiet" role="alert">There is no camera that Quazel may use.</p>`,
    );
  const capture = () => {
    // Uses the size the camera really gives, since the one asked for is just a wish. At 320 by 240
    // the side is 240, cut from 40 pixels in from the left and 0 from the top.
    const side = Math.min(video.videoWidth, video.videoHeight);
    return createImageBitmap(video, (video.videoWidth - side) / 2, (video.videoHeight - side) / 2, side, side);
  };
  const picture = await openDialog<ImageBitmap>({
    title: 'Take a photo',
    width: 360,
    body(dialog) {
      // Runs at each draw. The comparison stops the redraws once the video or the message is in
      // place.
      void started.then((shown) => {
        if (content !== shown) dialog.redraw();
        content = shown;
      });
      return content;
    },
    footer: (dialog) =>
      html`<button class="qz-btn is-large" @click=${() => dialog.close()}>Cancel</button>
        <button class="qz-btn is-main is-large" ?disabled=${content !== video} @click=${async () => dialog.close(await capture())}>Take photo</button>`,
  });
  // Waiting on the promise also stops a camera that is granted only after the dialog was closed.
  // The empty handler is for a refusal, which `started` has already turned into a message.
  camera.then(stopTracks, () => {});
  return picture;
}

function stopTracks(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}

async function uploadProfilePhoto(account: AccountController, dataURI: string): Promise<void> {
  await QZ_AccountManager.uploadProfilePhoto(account.user, getMD5(account.user.username), dataURI);
  updateProfileImage(account);
}

async function removeProfilePhoto(account: AccountController): Promise<void> {
  if (!(await confirm('Remove profile photo?', { action: 'Remove', danger: true }))) return;
  await QZ_AccountManager.removeProfileImage(account.user, getMD5(account.user.username));
  updateProfileImage(account);
}

function updateProfileImage(account: AccountController): void {
  // Set before both redraws, so that they draw with the new time.
  account.main.photoTime = Date.now();
  account.main.redraw();
  account.redraw();
}
