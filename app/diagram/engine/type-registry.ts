import type { TypeModule } from './type-module';

/** Fetches the code of a type. */
export type TypeLoader = () => Promise<{ readonly typeModule: TypeModule }>;
export type TypeLoaders = ReadonlyMap<string, TypeLoader>;

/** The diagram types whose code is there, and the way to the others. */
export function createTypeRegistry(loaders: TypeLoaders) {
  const modules = new Map<string, TypeModule>();
  const loads = new Map<string, Promise<boolean>>();

  /** A later module of the same type replaces the earlier one. */
  const register = (...added: readonly TypeModule[]): void => {
    for (const module of added) modules.set(module.type, module);
  };

  /** Fetches a type's code once; false for a type that doesn't exist. A failed load is tried again next time. */
  const load = (type: string | null): Promise<boolean> => {
    if (type === null) return Promise.resolve(false);
    if (modules.has(type)) return Promise.resolve(true);
    const pending = loads.get(type);
    if (pending) return pending;
    const loader = loaders.get(type);
    if (!loader) return Promise.resolve(false);
    const started = loader().then(
      ({ typeModule }) => {
        register(typeModule);
        return true;
      },
      (error: unknown) => {
        loads.delete(type);
        throw error;
      },
    );
    loads.set(type, started);
    return started;
  };

  return {
    register,
    load,
    registered: (type: string): boolean => modules.has(type),
    get: (type: string): TypeModule | undefined => modules.get(type),
  };
}

export type TypeRegistry = ReturnType<typeof createTypeRegistry>;
