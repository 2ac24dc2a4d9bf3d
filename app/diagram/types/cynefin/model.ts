import type { DocumentTexts } from '../../kit/reading/document-texts';

export const domainNames = ['complex', 'complicated', 'chaotic', 'clear', 'confusion'] as const;
export type DomainName = (typeof domainNames)[number];

export interface CynefinTransition {
  readonly from: DomainName;
  readonly to: DomainName;
  readonly label: string;
}

export interface CynefinDiagram extends DocumentTexts {
  /** What the author found in each domain. */
  readonly items: Map<DomainName, readonly string[]>;
  /** None leads back to its own domain. */
  readonly transitions: CynefinTransition[];
}
