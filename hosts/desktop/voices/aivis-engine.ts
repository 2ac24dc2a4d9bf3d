import { existsSync, readFileSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';

import { errorText } from '~/base/error-text';
import { fieldsOf, textOf, type Fields } from '~/base/fields';

import { runEngine, type EngineRun } from './aivis-program';
import type { Caller, HostRequests } from '../servant-bridge';

interface AivisEngineOptions {
  /** The engine's program. */
  readonly program: string | undefined;
  /** The file that keeps whether the engine is to use the GPU. */
  readonly settings: string;
}

interface EngineState {
  readonly state: 'off' | 'starting' | 'running' | 'error';
  readonly version: string;
  /** Whether the running engine uses the GPU. */
  readonly gpu: boolean;
  readonly error: string;
}

const off: EngineState = { state: 'off', version: '', gpu: false, error: '' };

/** The engine with the Japanese voices, which runs from its first use until the shell ends. */
export class AivisEngine {
  readonly #options: AivisEngineOptions;
  #run: EngineRun | undefined;
  #state = off;
  /** A page through which all can be told what becomes of the engine. */
  #caller: Caller | undefined;
  #testing = new AbortController();

  constructor(options: AivisEngineOptions) {
    this.#options = options;
  }

  /** What pages ask of the engine itself. */
  readonly requests: HostRequests = {
    'voice.engine': async (_input, caller) => {
      this.#caller = caller;
      return this.#describe();
    },
    'voice.engine.start': async () => {
      this.#start();
      return this.#describe();
    },
    'voice.engine.restart': async () => {
      this.end();
      this.#start();
      return this.#describe();
    },
    settings: async ({ engineGpu }) => {
      await writeFile(this.#options.settings, JSON.stringify({ gpu: engineGpu === true }));
    },
    'voice.warm': async ({ styleId }, { signal }) => {
      const style = new URLSearchParams({ speaker: String(styleId), skip_reinit: 'true' });
      await this.ask(`/initialize_speaker?${style}`, { method: 'POST', signal });
    },
    'voice.test': (input, { signal }) => {
      this.#testing.abort();
      this.#testing = new AbortController();
      return this.say(input, AbortSignal.any([signal, this.#testing.signal]));
    },
    'voice.test.stop': async () => this.#testing.abort(),
  };

  /** Asks the engine, and starts it first if need be. Fails with a sentence for the user. */
  async ask(path: string, options: RequestInit): Promise<Response> {
    const { address } = await this.#start().ready;
    const response = await fetch(address + path, options).catch((error: unknown) => {
      throw new Error('목소리 엔진이 답하지 않아요.', { cause: error });
    });
    // Pages know these words, and tell the user what may help.
    if (!response.ok) throw new Error(`음성 생성 실패 (${response.status})`);
    return response;
  }

  /** Reads a Japanese text: the bytes of a WAV file. */
  async say(input: Fields, signal: AbortSignal): Promise<Uint8Array> {
    const { text, styleId, speed, intonation, tempo, pitch, volume } = input;
    const speaker = String(styleId);
    const spoken = new URLSearchParams({ speaker, text: textOf(text) });
    const query = await this.ask(`/audio_query?${spoken}`, { method: 'POST', signal });
    const manner = {
      ...fieldsOf(await query.json()),
      speedScale: speed,
      intonationScale: intonation,
      tempoDynamicsScale: tempo,
      pitchScale: pitch,
      volumeScale: volume,
    };
    const sound = await this.ask(`/synthesis?${new URLSearchParams({ speaker })}`, {
      method: 'POST',
      signal,
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(manner),
    });
    return new Uint8Array(await sound.arrayBuffer());
  }

  /** Until it is needed again. */
  end(): void {
    this.#run?.end();
    this.#run = undefined;
    this.#state = off;
  }

  #describe(): Fields {
    const installed = this.#place() !== undefined;
    return {
      ...this.#state,
      ...(!installed && { state: 'missing' }),
      installed,
      missing: installed ? [] : ['AivisSpeech'],
      gpuSetting: this.#wantsGpu(),
    };
  }

  #place(): string | undefined {
    const { program } = this.#options;
    return program && existsSync(program) ? program : undefined;
  }

  #wantsGpu(): boolean {
    try {
      return fieldsOf(JSON.parse(readFileSync(this.#options.settings, 'utf8'))).gpu === true;
    } catch {
      return false;
    }
  }

  #start(): EngineRun {
    if (this.#run) return this.#run;
    const place = this.#place();
    if (place === undefined) throw new Error('이 컴퓨터에는 AivisSpeech 엔진이 없어요.');
    const gpu = this.#wantsGpu();
    const run = runEngine(place, gpu);
    this.#run = run;
    this.#enter({ ...off, state: 'starting', gpu });
    /** Another run may have taken its place. */
    const leave = (state: EngineState) => {
      if (this.#run !== run) return;
      run.end();
      this.#run = undefined;
      this.#enter(state);
    };
    run.ready.then(
      ({ version }) => {
        if (this.#run === run) this.#enter({ ...off, state: 'running', version, gpu });
        void run.ended.then(() => leave(off));
      },
      (error: unknown) => leave({ ...off, state: 'error', error: errorText(error) }),
    );
    return run;
  }

  #enter(state: EngineState): void {
    this.#state = state;
    this.#caller?.tellAll('voice.engine', this.#describe());
  }
}
