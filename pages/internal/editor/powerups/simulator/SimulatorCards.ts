import { nothing } from 'lit';
import type { SimulationView } from '#contract/powerups/simulator/model.ts';
import type { Many } from './charts.ts';
import { runMany } from './many-runs.ts';
import type { QZ_DataSimulator_ID } from './QZ_DataSimulator_ID.ts';
import type { ShownSimulation } from './values.ts';

interface Job {
  readonly key: string;
  many: Many | undefined;
  cancel: () => void;
}

/** What stands on a card, and outlasts its drawings. */
export interface SimulatorCard {
  readonly element: HTMLElement;
  show(shown: ShownSimulation, many?: Many): void;
  /** Pixels of the screen for one of the component. */
  sharpen(sharpness: number): void;
  /** The room for the card may have another size. */
  fit(): void;
  /** Nobody works with it any more. */
  rest?(): void;
  destroy(): void;
  /** The card as a picture, for a report. */
  toCanvas(): HTMLCanvasElement | undefined;
  readonly caption?: string;
}

// Each loads with the first card of its kind.
const libraries: { charts?: typeof import('./charts.ts'); maps?: typeof import('./maps.ts') } = {};

async function load(name: keyof typeof libraries): Promise<void> {
  if (name === 'charts') libraries.charts = await import('./charts.ts');
  else libraries.maps = await import('./maps.ts');
}

/** The charts and maps of a simulation, and what many runs have given them. */
export class SimulatorCards {
  private readonly cards = new Map<number, SimulatorCard>();
  private readonly jobs = new Map<number, Job>();
  private readonly loading: Partial<Record<keyof typeof libraries, Promise<void>>> = {};
  private look = '';

  constructor(private readonly simulator: QZ_DataSimulator_ID) {}

  draw(view: SimulationView, index: number, shown: ShownSimulation): unknown {
    const card = this.cards.get(index) ?? this.make(view, shown);
    if (!card) return nothing;
    this.cards.set(index, card);
    card.sharpen(this.simulator.sharpness);
    const isOfMany = view.type === 'sensitivity' || view.type === 'distribution';
    card.show(shown, isOfMany ? this.manyFor(view, index, shown) : undefined);
    return card.element;
  }

  /** Nothing until its library is there. */
  private make(view: SimulationView, { spec }: ShownSimulation): SimulatorCard | undefined {
    const name = view.type === 'mapregions' || view.type === 'mappoints' ? 'maps' : 'charts';
    const { charts, maps } = libraries;
    if (!libraries[name]) this.loading[name] ??= this.simulator.load(load(name));
    if (name === 'maps') return maps && new maps.MapCard(view, this.simulator);
    return charts && new charts.ChartCard(view, spec, this.simulator.look);
  }

  /** What the last runs gave, until those for the present values are done. While a control moves they wait for it to pause. */
  private manyFor(view: SimulationView, index: number, { spec }: ShownSimulation): Many | undefined {
    const { overrides } = this.simulator.trial;
    const key = JSON.stringify([spec.parameters.map(({ value }) => value), overrides]);
    const last = this.jobs.get(index);
    if (last?.key === key) return last.many;
    last?.cancel();
    const job: Job = { key, many: last?.many, cancel: () => {} };
    const work = async () => {
      const many = await runMany({ spec, view, overrides });
      if (this.jobs.get(index) === job) job.many = many;
    };
    const done = new Promise<void>((resolve) => {
      const timer = setTimeout(() => void work().then(resolve), view.type === 'sensitivity' ? 120 : 150);
      job.cancel = () => {
        clearTimeout(timer);
        resolve();
      };
    });
    this.jobs.set(index, job);
    void this.simulator.load(done);
    return job.many;
  }

  /** Cards of another look are made anew. */
  dress(look: string): void {
    if (look !== this.look) this.clearCards();
    this.look = look;
  }

  fit(): void {
    for (const card of this.cards.values()) card.fit();
  }

  rest(): void {
    for (const card of this.cards.values()) card.rest?.();
  }

  cardAt(index: number): SimulatorCard | undefined {
    return this.cards.get(index);
  }

  private clearCards(): void {
    for (const card of this.cards.values()) card.destroy();
    this.cards.clear();
  }

  clear(): void {
    this.clearCards();
    for (const job of this.jobs.values()) job.cancel();
    this.jobs.clear();
  }
}
