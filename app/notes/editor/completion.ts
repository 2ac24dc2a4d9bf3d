import type { Extension } from '@codemirror/state';

import { appSettings } from '~/workspace/settings';

import { completionList } from './completion-list';
import { settingSlot } from './preference-slot';
import { servantLines } from './servant-lines';

/** What signs such as "!" and "@" do in a scroll, as long as the user wants them to. */
export const symbolCompletion = (): Extension =>
  settingSlot(
    appSettings,
    ({ triggers }) => triggers,
    (on) => (on ? [completionList(), servantLines] : []),
  );
