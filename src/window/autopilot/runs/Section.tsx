/*
 * Frames one part of a report: icon and title form the heading, optional tools stand beside it,
 * and name serves only to build the test id.
 */
import type { ReactNode } from 'react';

interface SectionProps {
  name: string;
  icon: ReactNode;
  title: string;
  tools?: ReactNode;
  children: ReactNode;
}

/** One part of a report. */
export function Section({ name, icon, title, tools, children }: SectionProps) {
  return (
    <section className="report-section" data-testid={`report-section-${name}`}>
      <header className="autopilot-line">
        <h4 className="autopilot-heading">
          {icon}
          {title}
        </h4>
        {tools}
      </header>
      <div className="report-section-body">{children}</div>
    </section>
  );
}
