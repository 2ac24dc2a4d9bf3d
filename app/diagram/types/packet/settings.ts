import { configSection, type DiagramConfig } from '../../engine/config';
import { numberUpTo } from '../../kit/keeping/type-settings';

export interface PacketSettings {
  readonly bitsPerRow: number;
  readonly rowHeight: number;
  readonly bitWidth: number;
  /** Between two fields, and between two rows. */
  readonly paddingX: number;
  readonly paddingY: number;
  /** The numbers of the first and last bits stand above the fields. */
  readonly showBits: boolean;
  /** Bit 0 stands at the right end of its row. */
  readonly isDescending: boolean;
}

export function readSettings(config: DiagramConfig): PacketSettings {
  const section = configSection(config, 'packet');
  return {
    bitsPerRow: Math.floor(numberUpTo(section.get('bitsPerRow'), 32, 1, 4096)),
    rowHeight: numberUpTo(section.get('rowHeight'), 32, 1, 400),
    bitWidth: numberUpTo(section.get('bitWidth'), 32, 1, 400),
    paddingX: numberUpTo(section.get('paddingX'), 5, 0, 400),
    paddingY: numberUpTo(section.get('paddingY'), 5, 0, 400),
    showBits: section.get('showBits') !== false,
    isDescending: section.get('bitOrder') === 'descending',
  };
}
