import { html, type TemplateResult } from 'lit';
import { live } from 'lit/directives/live.js';
import { toolButton } from '#common/widgets/controls.ts';
import { keepForControl } from './controls.ts';

/** In milliseconds, for a whole run. */
const wholeRun = 9000;

/** Goes through the steps of a run, by itself or by hand. */
export class RunPlayer {
  private timer: ReturnType<typeof setInterval> | undefined;

  constructor(private readonly show: (step: number) => void) {}

  get isPlaying(): boolean {
    return this.timer !== undefined;
  }

  /** Plays from the shown step on, or from the start when it was the last. */
  play(from: number, steps: number): void {
    this.pause();
    let step = from >= steps ? 0 : from;
    const next = () => {
      if (step >= steps) this.pause();
      this.show(step++);
    };
    this.timer = setInterval(next, Math.min(600, Math.max(50, wholeRun / steps)));
    next();
  }

  pause(): void {
    clearInterval(this.timer);
    this.timer = undefined;
  }

  draw(step: number, steps: number, unit: string): TemplateResult {
    const press = () => {
      if (!this.isPlaying) return this.play(step, steps);
      this.pause();
      this.show(step);
    };
    const move = ({ currentTarget }: Event) => {
      this.pause();
      this.show((currentTarget as HTMLInputElement).valueAsNumber);
    };
    const text = `${unit.charAt(0).toUpperCase()}${unit.slice(1)} ${step}`;
    return html`<div class="sim-player">
      ${toolButton(this.isPlaying ? 'Pause' : 'Play', this.isPlaying ? 'player-pause' : 'player-play', press)}
      <input class="qz-range" type="range" aria-label="Time" aria-valuetext=${text} min="0" max=${steps} step="1" .value=${live(String(step))} @keydown=${keepForControl} @input=${move} />
      <output>${text}</output>
    </div>`;
  }
}
