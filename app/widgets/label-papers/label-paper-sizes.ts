/** A paper for drug labels, in millimetres. A stored paper is found again by its name. */
export interface LabelPaper {
  readonly name: string;
  readonly width: number;
  readonly height: number;
  readonly isDefault?: true;
}

export const DEFAULT_LABEL_PAPER: LabelPaper = { name: '100 x 50 mm', width: 100, height: 50, isDefault: true };

export const LabelPaperSizes: readonly LabelPaper[] = [
  { name: '100 x 150 mm', width: 100, height: 150 },
  { name: '100 x 100 mm', width: 100, height: 100 },
  { name: '100 x 75 mm', width: 100, height: 75 },
  DEFAULT_LABEL_PAPER,
  { name: '90 x 45 mm', width: 90, height: 45 },
  { name: '85 x 46 mm', width: 85, height: 46 },
  { name: '80 x 50 mm', width: 80, height: 50 },
];
