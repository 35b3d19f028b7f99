/**
 * Draws a sine wave on a canvas that it puts in place of the area's content. Construction paints
 * one still wave; `start` then moves `phase` and redraws with each frame until `stop`, which keeps
 * `phase`, so a later start goes on from the same shape.
 */
const speed = 0.03;
const amplitude = 0.7;
const frequency = 2;
const color = '#808080';

/** A wave that swings across its area while a sound plays. */
export class Waveform {
  private readonly canvas = document.createElement('canvas');
  private phase = 0;
  private frame = 0;

  constructor(area: HTMLElement | null) {
    this.canvas.width = innerWidth;
    this.canvas.height = innerHeight * 0.3;
    this.canvas.style.cssText = 'width: 100%; height: 100%';
    area?.replaceChildren(this.canvas);
    this.draw();
  }

  start(): void {
    // Without this, a second call while running would leave two loops, moving the wave at double
    // speed.
    cancelAnimationFrame(this.frame);
    this.frame = requestAnimationFrame(() => {
      this.phase += speed * Math.PI;
      this.draw();
      this.start();
    });
  }

  stop(): void {
    cancelAnimationFrame(this.frame);
  }

  private draw(): void {
    const context = this.canvas.getContext('2d');
    if (!context) return;
    const { width, height } = this.canvas;
    context.clearRect(0, 0, width, height);
    context.strokeStyle = color;
    context.beginPath();
    for (let x = 0; x <= width; x += 2) {
      // From -2 at the left edge to 2 at the right.
      const place = (x / width) * 4 - 2;
      // The wave swings most in the middle and rests at both ends.
      const swing = (4 / (4 + place ** 4)) ** 4 * amplitude * Math.sin(frequency * place * Math.PI - this.phase);
      context.lineTo(x, (height / 2) * (1 + swing));
    }
    context.stroke();
  }
}
