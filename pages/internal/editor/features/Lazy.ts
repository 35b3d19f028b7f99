import { nothing } from 'lit';
import { keysWaitFor } from '#common/utils/keys.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';

type Controller<Name extends keyof QZ_Main> = NonNullable<QZ_Main[Name]>;

/** The controller of a feature. Its code and styles load when it is first used; from then on it is `qz_main[name]`. */
export class Lazy<Name extends keyof QZ_Main> {
  private readonly requests = new WeakMap<QZ_Main, Promise<Controller<Name> | undefined>>();

  /** The class is made with the editor as its only argument. */
  constructor(
    readonly name: Name,
    private readonly importClass: () => Promise<new (editor: never) => Controller<Name>>,
  ) {}

  /** A handler for a key, a button, a menu entry or a message. Calls that have to wait for the code keep their order. */
  run<Args extends unknown[]>(action: (controller: Controller<Name>, ...args: Args) => unknown): (...args: Args) => unknown {
    return (...args) => {
      const controller = qz_main[this.name];
      return controller ? action(controller, ...args) : this.load().then((loaded) => loaded && action(loaded, ...args));
    };
  }

  /** A part of the window. It is empty until the code is there. */
  draw(view: (controller: Controller<Name>) => unknown): () => unknown {
    return () => {
      const controller = qz_main[this.name];
      if (!controller) void this.request();
      return controller ? view(controller) : nothing;
    };
  }

  /** Nothing when the code cannot be loaded, which the user is told. What they type meanwhile goes to what opens. */
  load(): Promise<Controller<Name> | undefined> {
    const request = this.request();
    keysWaitFor(request.then((controller) => controller ?? Promise.reject())).catch(() => {});
    return request;
  }

  private async request(): Promise<Controller<Name> | undefined> {
    const request = this.requests.get(qz_main) ?? this.create(qz_main);
    this.requests.set(qz_main, request);
    return request;
  }

  private async create(main: QZ_Main): Promise<Controller<Name> | undefined> {
    const Class = await this.importClass().catch(reportError);
    if (!Class) {
      this.requests.delete(main);
      display_ActionIndicator('This could not be loaded. Try again');
      return undefined;
    }
    const controller = new Class(main.editorController as never);
    main[this.name] = controller;
    main.editorController?.redraw();
    return controller;
  }
}
