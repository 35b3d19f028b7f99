import { z } from 'zod';
import type { RoomCommand } from '../rooms/commands.ts';
import type { Manager } from './manager.ts';
import type { ServicePath } from './paths.ts';
import { Entrance } from './rights.ts';

/** Everything that the files in `managers/` declare. Nothing else of the service can be reached from outside. */
export class Registry {
  /** The calls by "QZ_Name.method"; the fields of a shape are the arguments in their order. */
  readonly calls = new Map<string, Entrance>();
  readonly paths = new Map<string, ServicePath & { entrance: Entrance }>();
  readonly commands = new Map<string, RoomCommand>();

  constructor(readonly managers: Manager[]) {
    for (const { calls = {}, paths = {}, commands = {} } of managers) {
      for (const [manager, methods] of Object.entries(calls)) {
        for (const [method, { call, guarded }] of Object.entries(methods)) {
          const name = `${manager}.${method}`;
          const shape = z.object(Object.assign({}, ...call.takes));
          if (Object.keys(shape.shape).length !== call.takes.length) throw new Error(`Each argument of ${name} needs one name of its own`);
          addOnce(this.calls, name, new Entrance(name, shape, guarded));
        }
      }
      for (const [name, path] of Object.entries<ServicePath>(paths)) {
        addOnce(this.paths, name, { ...path, entrance: new Entrance(name, path.shape, path.guarded) });
      }
      for (const [name, command] of Object.entries(commands)) addOnce(this.commands, name, command);
    }
  }

  /** All calls and paths. */
  get entrances(): ReadonlyMap<string, Entrance> {
    return new Map([...this.calls, ...[...this.paths].map(([name, { entrance }]) => [name, entrance] as const)]);
  }
}

export const registry = new Registry(
  Object.values(
    import.meta.glob<Manager | Manager[]>(['../managers/*.ts', '../managers/*/index.ts', '!**/*.test.ts'], {
      eager: true,
      import: 'default',
    }),
  ).flat(),
);

function addOnce<Value>(map: Map<string, Value>, name: string, value: Value): void {
  if (map.has(name)) throw new Error(`${name} is declared twice`);
  map.set(name, value);
}
