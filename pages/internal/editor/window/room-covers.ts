import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { avatar } from '#common/widgets/avatar.ts';
import type { EditorController } from '../canvas/EditorController.ts';

/** The covers over the canvas while the machine is offline, or while a co-editor holds the page. */
export function roomCovers(editor: EditorController): unknown {
  const { rtc } = qz_main;
  if (rtc?.banner === 'offline') return [html`<div id="qzEditorBackdrop" class="editor-cover"></div>`, offlineBanner];
  if (rtc?.isSignedOut) return signedOutBanner;
  return [pageLock(editor), rtc?.banner === 'online' ? onlineBanner : nothing];
}

const offlineBanner = html`<div id="qzOfflineBanner" class="qzNetworkSyncMsg editor-banner" role="status">
  ${icon('wifi-off')}<span>You're offline. Trying to reconnect<span id="qzOfflineBannerDots" aria-hidden="true"></span></span>
</div>`;

const onlineBanner = html`<div id="qzOnlineBanner" class="qzNetworkSyncMsg editor-banner" role="status">${icon('check')} Back Online</div>`;

const signedOutBanner = html`<div class="editor-banner" role="alert">
  ${icon('lock')}<span>You were signed out. Your work stays on this computer until you sign in again.</span>
  <button class="qz-btn is-main" @click=${async () => (await import('#subjects/account/sign-in-again.ts')).signInAgain()}>Sign in again</button>
</div>`;

function pageLock(editor: EditorController): unknown {
  const { rtcEditor, rtcEditorName } = editor.page ?? {};
  if (!editor.pageEditorLocked || !rtcEditor) return nothing;
  const name = rtcEditorName || rtcEditor;
  return html`<button
    id="qzRTCEditorLock"
    class="editor-cover"
    data-tooltip="Another user is now editing this page."
    @click=${() => qz_main.rtc?.hideRTCMessage()}
  >
    <span class="editor-banner">${avatar({ id: rtcEditor, name })}<span id="qzRTCEditorMsg">${name} is now editing this page</span></span>
  </button>`;
}
