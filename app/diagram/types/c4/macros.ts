/** A part of the drawing that others lie in. */
export interface BoundaryMacro {
  readonly token: string;
  readonly family: 'boundary';
  /** What it is, unless its arguments may say so. */
  readonly type: string;
  readonly namesType: boolean;
  /** A place where something runs, not only a border on the paper. */
  readonly isNode: boolean;
}

/** What a word followed by arguments does, by its family. */
export type Macro =
  | BoundaryMacro
  | { readonly token: string; readonly family: 'shape'; readonly kind: string }
  | { readonly token: string; readonly family: 'rel'; readonly type: RelType }
  | { readonly token: string; readonly family: 'elementStyle' | 'relStyle' | 'layout' };

/** Which way the heads of a relation point; "back" has its only one at the start. */
export type RelType = 'forward' | 'both' | 'back';

const shape = (token: string, kind: string): Macro => ({ token, family: 'shape', kind });
const boundary = (token: string, type: string, namesType = false): Macro => ({
  token,
  family: 'boundary',
  type,
  namesType,
  isNode: false,
});
const node = (token = 'NODE'): Macro => ({
  token,
  family: 'boundary',
  type: 'node',
  namesType: true,
  isNode: true,
});
const rel = (token: string, type: RelType = 'forward'): Macro => ({ token, family: 'rel', type });

export const macros: ReadonlyMap<string, Macro> = new Map<string, Macro>([
  ['Person', shape('PERSON', 'person')],
  ['Person_Ext', shape('PERSON_EXT', 'external_person')],
  ['System', shape('SYSTEM', 'system')],
  ['SystemDb', shape('SYSTEM_DB', 'system_db')],
  ['SystemQueue', shape('SYSTEM_QUEUE', 'system_queue')],
  ['System_Ext', shape('SYSTEM_EXT', 'external_system')],
  ['SystemDb_Ext', shape('SYSTEM_EXT_DB', 'external_system_db')],
  ['SystemQueue_Ext', shape('SYSTEM_EXT_QUEUE', 'external_system_queue')],
  ['Container', shape('CONTAINER', 'container')],
  ['ContainerDb', shape('CONTAINER_DB', 'container_db')],
  ['ContainerQueue', shape('CONTAINER_QUEUE', 'container_queue')],
  ['Container_Ext', shape('CONTAINER_EXT', 'external_container')],
  ['ContainerDb_Ext', shape('CONTAINER_EXT_DB', 'external_container_db')],
  ['ContainerQueue_Ext', shape('CONTAINER_EXT_QUEUE', 'external_container_queue')],
  ['Component', shape('COMPONENT', 'component')],
  ['ComponentDb', shape('COMPONENT_DB', 'component_db')],
  ['ComponentQueue', shape('COMPONENT_QUEUE', 'component_queue')],
  ['Component_Ext', shape('COMPONENT_EXT', 'external_component')],
  ['ComponentDb_Ext', shape('COMPONENT_EXT_DB', 'external_component_db')],
  ['ComponentQueue_Ext', shape('COMPONENT_EXT_QUEUE', 'external_component_queue')],
  ['Enterprise_Boundary', boundary('ENTERPRISE_BOUNDARY', 'ENTERPRISE')],
  ['System_Boundary', boundary('SYSTEM_BOUNDARY', 'SYSTEM')],
  ['Container_Boundary', boundary('CONTAINER_BOUNDARY', 'CONTAINER')],
  ['Boundary', boundary('BOUNDARY', 'system', true)],
  ['Deployment_Node', node()],
  ['Node', node()],
  ['Node_L', node('NODE_L')],
  ['Node_R', node('NODE_R')],
  ['Rel', rel('REL')],
  ['BiRel', rel('BIREL', 'both')],
  ['Rel_Up', rel('REL_U')],
  ['Rel_U', rel('REL_U')],
  ['Rel_Down', rel('REL_D')],
  ['Rel_D', rel('REL_D')],
  ['Rel_Left', rel('REL_L')],
  ['Rel_L', rel('REL_L')],
  ['Rel_Right', rel('REL_R')],
  ['Rel_R', rel('REL_R')],
  ['Rel_Back', rel('REL_B', 'back')],
  ['RelIndex', rel('REL_INDEX')],
  ['UpdateElementStyle', { token: 'UPDATE_EL_STYLE', family: 'elementStyle' }],
  ['UpdateRelStyle', { token: 'UPDATE_REL_STYLE', family: 'relStyle' }],
  ['UpdateLayoutConfig', { token: 'UPDATE_LAYOUT_CONFIG', family: 'layout' }],
]);
