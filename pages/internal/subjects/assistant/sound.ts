import { html, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { getCookie, setCookie } from '#common/utils/cookies.ts';

const cookie = 'veka_notify_sound';

const isOn = () => getCookie(cookie) !== 'off';

/** Emits "change" when the sound was switched on or off: all chats of the page hear it. */
export const soundChanges = new EventTarget();

/** The button that turns the sound on or off, for all chats at once. */
export function soundToggle(): TemplateResult {
  const toggle = () => {
    setCookie(cookie, isOn() ? 'off' : 'on');
    soundChanges.dispatchEvent(new Event('change'));
  };
  return html`<button class="qz-tool is-small qzNotifySoundToggle" aria-label="${isOn() ? 'Mute' : 'Unmute'} notification sound" @click=${toggle}>
    ${icon(isOn() ? 'volume' : 'volume-off')}
  </button>`;
}

/** Plays a sound for whoever looks elsewhere when there is an answer: once, two seconds after the last of several calls. */
export class Ping {
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    /** Whether more is on its way. */
    private readonly isTooEarly: () => boolean,
    private readonly sounded: () => unknown,
  ) {}

  play(): void {
    if (!isOn() || document.hasFocus()) return;
    clearTimeout(this.timer);
    this.timer = setTimeout(() => {
      if (this.isTooEarly()) return;
      this.sounded();
      playTones();
    }, 2000);
  }
}

/** Plays two tones; without a device for sounds there are none. */
function playTones(): void {
  try {
    const context = new AudioContext();
    const volume = new GainNode(context, { gain: 0.15 });
    volume.connect(context.destination);
    const tones = [660, 880].map((frequency, index) => {
      const tone = new OscillatorNode(context, { frequency });
      tone.connect(volume);
      tone.start(context.currentTime + index * 0.15);
      tone.stop(context.currentTime + (index + 1) * 0.15);
      return tone;
    });
    tones.at(-1)?.addEventListener('ended', () => void context.close());
  } catch {}
}
