import type { Property } from '#common/widgets/controls.ts';
import { keepLostWords } from '#common/widgets/lost-words.ts';
import { type DesignDocument, type DesignElement, type designChanges, pageOf } from '#contract/powerups/design.ts';
import type { Stage } from '#stage/Stage.ts';

type Fields = Readonly<Record<string, unknown>>;

/** Elements that some sections of the properties change together. The rest of the selection stays as it is. */
export class SelectionPart<Element extends DesignElement = DesignElement> {
  readonly ids: readonly string[];

  constructor(
    readonly stage: Stage<DesignDocument>,
    readonly elements: readonly Element[],
  ) {
    this.ids = elements.map(({ id }) => id);
  }

  /** Nothing where they differ. */
  common<Value>(read: (element: Element) => Value, elements: readonly Element[] = this.elements): Value | undefined {
    const [first, ...others] = elements.map(read);
    return others.some((value) => JSON.stringify(value) !== JSON.stringify(first)) ? undefined : first;
  }

  /** A control's value, and the fields that it comes to for each element. While the user tries values, nothing is stored. */
  property<Value>(read: (element: Element) => Value, fieldsOf: (value: Value, element: Element) => Fields): Property<Value> {
    const { stage } = this;
    return {
      value: this.common(read),
      preview: (value) =>
        (stage.held ?? stage.hold(this.ids)).show<typeof designChanges, 'applyProps'>('applyProps', () => [this.fields(value, fieldsOf)]),
      write: (value) => {
        if (stage.held) stage.letGo(false);
        stage.change<typeof designChanges, 'applyProps'>('applyProps', this.fields(value, fieldsOf));
      },
    };
  }

  /** What people write. Others may write there too, and what can be stored no more is kept for the user who has written it. */
  words(read: (element: Element) => string, fieldsOf: (text: string, element: Element) => Fields): Property<string> {
    const { stage } = this;
    const property = this.property(read, fieldsOf);
    const write = (text: string) => {
      const obstacle = stage.work.obstacle ?? (this.stored.length === 0 ? 'This was deleted.' : undefined);
      if (!obstacle) property.write(text);
      else {
        stage.letGo(false);
        keepLostWords(obstacle, text);
      }
    };
    return { ...property, write, stored: () => this.common(read, this.stored) };
  }

  /** A field as it is stored; `initial` stands for none. */
  field<Value>(key: string, initial?: Value): Property<Value> {
    return this.property(
      (element) => (Reflect.get(element, key) ?? initial) as Value,
      (value) => ({ [key]: value }),
    );
  }

  /** A choice whose usual value is stored as nothing. */
  choice<Value extends string>(key: string, usual: Value): Property<Value> {
    return this.property(
      (element) => (Reflect.get(element, key) ?? usual) as Value,
      (value) => ({ [key]: value === usual ? undefined : value }),
    );
  }

  /** A field within another one, such as the blur of a shadow; the others in there stay. */
  inner<Value>(key: string, name: string, initial: Value): Property<Value> {
    return this.property(
      (element) => (Object(Reflect.get(element, key))[name] ?? initial) as Value,
      (value, element) => ({ [key]: { ...Object(Reflect.get(element, key)), [name]: value } }),
    );
  }

  private fields<Value>(value: Value, fieldsOf: (value: Value, element: Element) => Fields) {
    return { els: this.stored.map((element) => ({ id: element.id, ...fieldsOf(value, element) })) };
  }

  /** The elements as they are stored now: others may have changed them since they were drawn. */
  private get stored(): readonly Element[] {
    const els = pageOf(this.stage.work.document)?.els ?? [];
    return els.filter(({ id }) => this.ids.includes(id)) as readonly DesignElement[] as readonly Element[];
  }
}
