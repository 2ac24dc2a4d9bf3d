import { parseQuestMarks } from '~/grammar/line-marks';
import { listAreas, listProjects } from '~/grammar/projects';
import { indexEntry, noteIndexState } from '~/vault/note-index/note-index';
import { vaultState } from '~/vault/session';
import { servantNames } from '~/workspace/servant-names';

import type { Offer, OfferSource, SignPlace } from './offers';

/** Puts the name where the sign and what was typed stand, with a blank behind it. */
function nameOffer(signText: string, label: string, { line, sign, cursor }: SignPlace): Offer {
  const hasBlank = /^\s/.test(line.text.slice(cursor - line.from));
  const to = hasBlank ? cursor + 1 : cursor;
  return { label, sign: signText, from: sign, to, insert: `${signText}${label} ` };
}

interface TagName {
  readonly name: string;
  readonly group: string;
}

/** Folder names may come with their Hangul taken apart, and may hold blanks, which tags can't. */
const tagNames = (group: string, names: readonly string[]): TagName[] =>
  names
    .map((name) => name.normalize())
    .filter((name) => parseQuestMarks(`#${name}`).tags[0] === name)
    .map((name) => ({ name, group }));

function listTagNames(files: readonly string[]): readonly TagName[] {
  const projects = listProjects(files, [], (path) => indexEntry(path)?.state ?? null)
    .filter(({ archived }) => !archived)
    .flatMap(({ name, types }) => [name, ...types.map((type) => `${name}/${type}`)]);
  return [...tagNames('프로젝트', projects), ...tagNames('에리어', listAreas(files))];
}

let last: { files: readonly string[]; version: number; names: readonly TagName[] } | null = null;

/** The vault's projects and areas. Its files are gone through again only after one of them changed. */
function knownTagNames(): readonly TagName[] {
  const { files } = vaultState.get();
  const { version } = noteIndexState.get();
  if (last?.files !== files || last.version !== version) {
    last = { files, version, names: listTagNames(files) };
  }
  return last.names;
}

/** "#" names the project and type, or the area, that a line belongs to. */
export const tagOffers: OfferSource = (place) =>
  knownTagNames().map(({ name, group }) => ({ ...nameOffer('#', name, place), group }));

/** "@" names a servant. */
export const servantOffers: OfferSource = (place) =>
  servantNames
    .get()
    .filter((name) => /^\S+$/.test(name))
    .map((name) => ({ ...nameOffer('@', name, place), hint: '서번트' }));
