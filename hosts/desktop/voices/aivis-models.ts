import { openAsBlob } from 'node:fs';
import { basename } from 'node:path';

import { fieldsOf, numberOr, recordsOf, textOf, textsOf, type Fields } from '~/base/fields';

import type { AivisEngine } from './aivis-engine';
import { askForVoices } from './voice-dialog';
import type { HostRequests } from '../servant-bridge';

/** What licences call themselves in their texts. */
const licences = [
  ['ACML-NC 1.0', /ACML-NC|Non-?Commercial/i],
  ['ACML 1.0', /ACML|Aivis Common Model License/i],
  ['CC0', /CC0/i],
  ['Custom', /\S/],
] as const;

/** Pictures and samples come as their bare bytes, in letters. */
const address = (type: string, data: unknown): string => {
  const text = textOf(data);
  return text === '' || text.startsWith('data:') ? text : `data:${type};base64,${text}`;
};

/** The engine's own record of a voice, as pages show it. */
function readModel(uuid: string, record: Fields) {
  const manifest = fieldsOf(record.manifest);
  const licence = textOf(manifest.license);
  return {
    uuid,
    name: textOf(manifest.name),
    version: textOf(manifest.version),
    license: licences.find(([, words]) => words.test(licence))?.[0] ?? '',
    creators: textsOf(manifest.creators),
    speakers: recordsOf(record.speakers).map((entry) => {
      const speaker = fieldsOf(entry.speaker);
      const infos = recordsOf(fieldsOf(entry.speaker_info).style_infos);
      return {
        uuid: textOf(speaker.speaker_uuid),
        name: textOf(speaker.name),
        icon: address('image/png', infos[0]?.icon),
        styles: recordsOf(speaker.styles).map(({ id, name }) => ({
          id: numberOr(id, 0),
          name: textOf(name),
          samples: textsOf(infos.find((info) => info.id === id)?.voice_samples),
        })),
      };
    }),
  };
}

/** The Japanese voices that the engine has, and how the user changes them. */
export function makeAivisModels(engine: AivisEngine): HostRequests {
  const readModels = async (signal: AbortSignal) => {
    const response = await engine.ask('/aivm_models', { signal });
    const records = Object.entries(fieldsOf(await response.json()));
    return records.map(([uuid, record]) => readModel(uuid, fieldsOf(record)));
  };
  /** Pages get the samples one by one, when they are to be heard. */
  const listModels = async (signal: AbortSignal) =>
    (await readModels(signal)).map((model) => ({
      ...model,
      speakers: model.speakers.map((speaker) => ({
        ...speaker,
        styles: speaker.styles.map((style) => ({ ...style, samples: style.samples.length })),
      })),
    }));

  return {
    'voice.models': (_input, { signal }) => listModels(signal),
    async 'voice.model.add'(_input, { signal }) {
      const files = await askForVoices();
      if (files.length === 0) return null;
      const before = new Set((await listModels(signal)).map(({ uuid }) => uuid));
      const skipped: string[] = [];
      for (const file of files) {
        try {
          const body = new FormData();
          body.set('file', await openAsBlob(file), basename(file));
          await engine.ask('/aivm_models/install', { method: 'POST', body, signal });
        } catch {
          skipped.push(`${basename(file)} 은 목소리 파일로 읽지 못했어요.`);
        }
      }
      const models = await listModels(signal);
      const added = models.filter(({ uuid }) => !before.has(uuid)).map(({ name }) => name);
      return { models, added, skipped };
    },
    async 'voice.model.uninstall'({ uuid }, { signal }) {
      const path = `/aivm_models/${encodeURIComponent(textOf(uuid))}/uninstall`;
      await engine.ask(path, { method: 'DELETE', signal });
      return listModels(signal);
    },
    async 'voice.sample'({ uuid, speaker, style }, { signal }) {
      const model = (await readModels(signal)).find((one) => one.uuid === uuid);
      const styles = model?.speakers.find((one) => one.uuid === speaker)?.styles ?? [];
      const [sample] = styles.find(({ name }) => name === style)?.samples ?? [];
      if (!sample) throw new Error('들어 볼 샘플이 없어요.');
      return { audio: address('audio/wav', sample) };
    },
  };
}
