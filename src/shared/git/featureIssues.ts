/** An issue on GitHub, as the requirements of a feature. */
export interface FeatureIssue {
  number: number;
  title: string;
  body: string;
  url: string;
}

export type FeatureIssueResult = { ok: true; issue: FeatureIssue } | { ok: false; error: string };
