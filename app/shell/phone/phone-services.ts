import { startPhoneAlarms } from './alarms';
import { startMediaControls } from './media-controls';
import { startStorageOffer } from './storage-offer';
import { startPhoneWidgets } from './widgets';

/** Starts what Vesk does for the phone around it. Only the phone shell loads this. */
export function startPhoneServices(): () => void {
  const stops = [
    startPhoneAlarms(),
    startPhoneWidgets(),
    startMediaControls(),
    startStorageOffer(),
  ];
  return () => stops.forEach((stop) => stop());
}
