import type { TypeModule } from '../../engine/type-module';
import { renderPacket } from './draw';
import type { PacketModel } from './model';
import { parsePacket } from './parser';

export const typeModule: TypeModule<PacketModel> = {
  type: 'packet',
  parse: parsePacket,
  render: renderPacket,
};
