/** A device as an application asks for it. */
export interface HeldDevice {
  readonly device: string;
  /** The index of the colour. */
  readonly finish: number;
  /** The device lies on its side. */
  readonly land: boolean;
  /** Twice as wide. */
  readonly unfold: boolean;
  /** Shut to half its height. */
  readonly flipOpen: boolean;
  /** Open; a laptop that is shut shows on a screen of its own. */
  readonly lid: boolean;
}

/** What lies around a screen, in its pixels. */
export interface DeviceBody {
  readonly side: number;
  readonly top: number;
  readonly bottom: number;
  /** The radius of the screen's corners. */
  readonly corner: number;
  /** Draws it with the screen at the origin; the screen itself lies over that. */
  draw(pen: Pen): void;
}

type Pen = OffscreenCanvasRenderingContext2D;

const finishes = ['#23272c', '#d5d9dd', '#e5d2b4', '#46607c', '#566b5c', '#dfb6bb'] as const;
const [glass, shade] = ['#0b0d0f', 'rgb(0 0 0 / 25%)'];

interface Size {
  readonly width: number;
  readonly height: number;
}

const kindOf = ({ device, lid }: HeldDevice): keyof typeof bodies | undefined => {
  if (/laptop|desktop/i.test(device)) return lid ? 'laptop' : 'monitor';
  if (/monitor|browser|tablet/i.test(device)) return /monitor|browser|tablet/i.exec(device)?.[0].toLowerCase() as keyof typeof bodies;
  return /^$|^none$/i.test(device) ? undefined : 'phone';
};

/** The body of a device around its screen; nothing for a screen that is shown by itself. */
export function bodyOf(held: HeldDevice, screen: Size): DeviceBody | undefined {
  const kind = kindOf(held);
  return kind && bodies[kind](screen, finishes[Math.abs(Math.trunc(held.finish)) % finishes.length] as string);
}

const bodies = {
  phone: (screen: Size, color: string) => slab(screen, color, 0.045, 0.13),
  tablet: (screen: Size, color: string) => slab(screen, color, 0.05, 0.04),
  laptop: (screen: Size, color: string): DeviceBody => {
    const { width, height } = screen;
    const lid = slab(screen, color, 0.03, 0.02);
    const [out, thick] = [0.09 * width, 0.028 * width];
    return {
      side: lid.side + out,
      top: lid.top,
      bottom: lid.bottom + thick,
      corner: lid.corner,
      draw: (pen) => {
        lid.draw(pen);
        const [left, whole, y] = [-lid.side - out, width + 2 * (lid.side + out), height + lid.bottom];
        fill(pen, color, left, y, whole, thick, [0, 0, thick, thick]);
        fill(pen, shade, left, y, whole, thick * 0.12, 0);
        fill(pen, shade, width * 0.43, y, width * 0.14, thick * 0.4, [0, 0, thick * 0.4, thick * 0.4]);
      },
    };
  },
  monitor: (screen: Size, color: string): DeviceBody => {
    const { width, height } = screen;
    const panel = slab(screen, color, 0.025, 0.01);
    const stand = 0.13 * width;
    return {
      ...panel,
      bottom: panel.bottom + stand,
      draw: (pen) => {
        const y = height + panel.bottom;
        fill(pen, color, width * 0.44, y, width * 0.12, stand, 0);
        fill(pen, shade, width * 0.44, y, width * 0.12, stand * 0.3, 0);
        fill(pen, color, width * 0.34, y + stand * 0.88, width * 0.32, stand * 0.12, stand * 0.06);
        panel.draw(pen);
      },
    };
  },
  browser: ({ width, height }: Size): DeviceBody => {
    const bar = Math.max(28, 0.035 * width);
    return {
      side: 0,
      top: bar,
      bottom: 0,
      corner: 0,
      draw: (pen) => {
        shadowed(pen, bar, () => fill(pen, '#ffffff', 0, -bar, width, height + bar, [bar * 0.35, bar * 0.35, 0, 0]));
        fill(pen, '#e4e8ea', 0, -bar, width, bar, [bar * 0.35, bar * 0.35, 0, 0]);
        for (const [index, color] of ['#f87171', '#fbbf24', '#34d399'].entries())
          fill(pen, color, bar * (0.4 + index * 0.5), -bar * 0.65, bar * 0.3, bar * 0.3, bar);
        fill(pen, '#ffffff', width * 0.25, -bar * 0.78, width * 0.5, bar * 0.56, bar);
      },
    };
  },
};

/** The frame of a screen, dark behind its glass; both lengths are shares of its shorter side. */
function slab({ width, height }: Size, color: string, bezel: number, corner: number): DeviceBody {
  const short = Math.min(width, height);
  const [edge, radius] = [bezel * short, corner * short];
  const around = (pen: Pen, color: string, by: number) =>
    fill(pen, color, -by, -by, width + 2 * by, height + 2 * by, radius && radius + by);
  return {
    side: edge,
    top: edge,
    bottom: edge,
    corner: radius,
    draw: (pen) => {
      shadowed(pen, edge, () => around(pen, color, edge));
      around(pen, glass, edge * 0.6);
    },
  };
}

function fill(pen: Pen, color: string, x: number, y: number, width: number, height: number, radius: number | number[]): void {
  pen.fillStyle = color;
  pen.beginPath();
  pen.roundRect(x, y, width, height, radius);
  pen.fill();
}

/** A shadow has the size of the picture's pixels, whatever the scale. */
function shadowed(pen: Pen, reach: number, draw: () => void): void {
  const { a: scale } = pen.getTransform();
  pen.save();
  Object.assign(pen, { shadowColor: shade, shadowBlur: 1.5 * reach * scale, shadowOffsetY: 0.5 * reach * scale });
  draw();
  pen.restore();
}
