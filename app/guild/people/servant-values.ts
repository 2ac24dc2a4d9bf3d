import { fieldsOf } from '~/base/fields';
import { createStore } from '~/base/store';

type Values<Value> = Readonly<Record<string, Value>>;

/** One value for each servant, kept on this device. Those of removed servants stay. */
interface ServantValues<Value> {
  get(servantId: string): Value;
  use(servantId: string): Value;
  change(servantId: string, change: (value: Value) => Value): void;
}

/** `read` takes whatever was saved; `first` is the value of a servant that has none yet. */
export function servantValues<Value>(
  key: string,
  read: (saved: unknown) => Value,
  first: Value,
): ServantValues<Value> {
  const restore = (saved: unknown): Values<Value> =>
    Object.fromEntries(Object.entries(fieldsOf(saved)).map(([id, value]) => [id, read(value)]));
  const store = createStore<Values<Value>>({}, { key, restore });
  const valueIn = (values: Values<Value>, servantId: string) =>
    (Object.hasOwn(values, servantId) ? values[servantId] : undefined) ?? first;
  return {
    get: (servantId) => valueIn(store.get(), servantId),
    use: (servantId) => store.use((values) => valueIn(values, servantId)),
    change(servantId, change) {
      store.set((values) => {
        const value = valueIn(values, servantId);
        const next = change(value);
        return Object.is(next, value) ? values : { ...values, [servantId]: next };
      });
    },
  };
}
