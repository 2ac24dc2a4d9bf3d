import { startBrains } from './brains/brain-list';
import { startExtraction } from './memory/extraction';
import { startDailyTidy } from './memory/tidy';
import { startServants } from './people/servants-file';
import { followOtherTalk } from './talk/other-talk';
import { takeOverOlderAsides } from './talk/talk-lines';

/** Lets the servants live in this window. `moveServantIds` has to come before this file is loaded. */
export function startGuild(): () => void {
  takeOverOlderAsides();
  const stops = [
    followOtherTalk(),
    startServants(),
    startBrains(),
    startExtraction(),
    startDailyTidy(),
  ];
  return () => {
    for (const stop of stops.toReversed()) stop();
  };
}
