import { DravikError } from '../../engine/dravik-error';

export type CommitType = 'normal' | 'reverse' | 'highlight' | 'merge' | 'cherry-pick';

export interface Commit {
  readonly id: string;
  readonly message: string;
  /** Counts the commits in the order in which they were made. */
  readonly seq: number;
  readonly type: CommitType;
  readonly tags: readonly string[];
  /** Their ids: the commit before it, and the one that was merged or picked. */
  readonly parents: readonly string[];
  readonly branch: string;
  /** How the author wants a merge to be drawn. */
  readonly customType?: CommitType | undefined;
  /** The merge has an id of the author's. */
  readonly customId?: boolean;
}

interface CommitOptions {
  readonly id: string;
  readonly tags: readonly string[];
  readonly type?: CommitType | undefined;
}

const hashFactor = 2_654_435_761;

/** The history that a script of commands makes. */
export class Repository {
  /** By their ids; a later commit of the same id takes the place of the earlier one. */
  readonly commits = new Map<string, Commit>();
  /** The id of each branch's last commit; nothing as long as it has none. */
  readonly branches = new Map<string, string | undefined>();
  readonly #orders = new Map<string, number>();
  #current: string;
  #count = 0;

  constructor(mainBranch: string, order: number) {
    this.#current = mainBranch;
    this.branches.set(mainBranch, undefined);
    this.#orders.set(mainBranch, order);
  }

  /** The branches in the order in which they are drawn. */
  get lanes(): readonly string[] {
    return [...this.#orders].toSorted(([, one], [, other]) => one - other).map(([name]) => name);
  }

  commit({ id, tags, type = 'normal' }: CommitOptions, message: string): void {
    const head = this.branches.get(this.#current);
    this.#add({ id, tags, type, message, parents: head === undefined ? [] : [head] });
  }

  branch(name: string, order: number): void {
    if (this.branches.has(name)) {
      fail(
        'Trying to create an existing branch. (Help: Either use a new name if you want create a new branch or try ' +
          `using "checkout ${name}")`,
      );
    }
    this.branches.set(name, this.branches.get(this.#current));
    this.#orders.set(name, order);
    this.#current = name;
  }

  checkout(name: string): void {
    if (!this.branches.has(name)) {
      fail(`Trying to checkout branch which is not yet created. (Help try using "branch ${name}")`);
    }
    this.#current = name;
  }

  merge(branch: string, { id, tags, type }: CommitOptions): void {
    const current = this.#current;
    const head = this.#headOf(current);
    const other = this.#headOf(branch);
    if (head && other && head.branch === branch) {
      fail(`Cannot merge branch '${branch}' into itself.`);
    }
    const refuse = (reason: string) => fail(`Incorrect usage of "merge". ${reason}`);
    if (current === branch) refuse('Cannot merge a branch to itself');
    if (!head) return refuse(`Current branch (${current})has no commits`);
    if (!this.branches.has(branch)) refuse(`Branch to be merged (${branch}) does not exist`);
    if (!other) return refuse(`Branch to be merged (${branch}) has no commits`);
    if (head === other) refuse('Both branches have same head');
    if (this.commits.has(id)) {
      refuse(`Commit with id:${id} already exists, use different custom id`);
    }
    this.#add({
      id,
      tags,
      type: 'merge',
      message: `merged branch ${branch} into ${current}`,
      parents: [head.id, other.id],
      customType: type,
      customId: id !== '',
    });
  }

  /** `tags` are absent when the statement has none: the commit then tells what it is. */
  cherryPick(id: string, parent: string, tags: readonly string[] | undefined): void {
    const current = this.#current;
    const source = this.commits.get(id);
    const refuse = (reason: string) => fail(`Incorrect usage of "cherryPick". ${reason}`);
    if (!source) return refuse('Source commit id should exist and provided');
    if (parent && !source.parents.includes(parent)) {
      fail(
        'Invalid operation: The specified parent commit is not an immediate parent of the cherry-picked commit.',
      );
    }
    if (source.type === 'merge' && !parent) {
      fail(
        'Incorrect usage of cherry-pick: If the source commit is a merge commit, an immediate parent commit must be ' +
          'specified.',
      );
    }
    if (source.branch === current) refuse('Source commit is already on current branch');
    const head = this.#headOf(current);
    if (!head) {
      return fail(`Incorrect usage of "cherry-pick". Current branch (${current})has no commits`);
    }
    const origin = `cherry-pick:${id}${source.type === 'merge' ? `|parent:${parent}` : ''}`;
    this.#add({
      id: '',
      tags: tags?.filter(Boolean) ?? [origin],
      type: 'cherry-pick',
      message: `cherry-picked ${source.message} into ${current}`,
      parents: [head.id, id],
    });
  }

  #headOf(branch: string): Commit | undefined {
    return this.commits.get(this.branches.get(branch) ?? '');
  }

  #add(commit: Omit<Commit, 'seq' | 'branch'>): void {
    const id = commit.id || this.#newId();
    this.commits.set(id, { ...commit, id, seq: this.#count++, branch: this.#current });
    this.branches.set(this.#current, id);
  }

  /** Looks like those of real commits, and is the same in every drawing. */
  #newId(): string {
    for (let key = this.#count + 1; ; key += hashFactor) {
      const digits = (Math.imul(key, hashFactor) >>> 0).toString(16).padStart(8, '0');
      const id = `${this.#count}-${digits.slice(0, 7)}`;
      if (!this.commits.has(id)) return id;
    }
  }
}

function fail(message: string): never {
  throw new DravikError(message, 'semantic', { type: 'gitGraph' });
}
