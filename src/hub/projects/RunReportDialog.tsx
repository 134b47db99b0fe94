/*
 * Shows the summary of one hardware run in a dialog: a heading with verdict and date, a paragraph,
 * and a table of fields. The report comes in whole as a prop, so nothing is loaded here.
 */
import { FileCheck } from 'lucide-react';
import { say } from '../../shared/language';
import type { RunRecordSummary } from '../../shared/projects/records';
import { Button, Dialog, Tag } from '../../ui';
import { useHub } from '../page/hubPage';

/**
 * Only the exact verdict "pass" is toned as good; other values get the error tone and are shown as
 * they came. Field names serve as row keys, so they must differ within a report.
 */
export function RunReportDialog({ report }: { report: RunRecordSummary }) {
  const { closeDialog } = useHub();
  return (
    <Dialog
      id="runReportDialog"
      title={say('Latest Hardware Run Record')}
      icon={<FileCheck />}
      width="form"
      onClose={closeDialog}
      footer={<Button onClick={closeDialog}>{say('Close')}</Button>}
    >
      <div id="runReportContent" className="ui-form">
        <div className="project-line">
          <h3 className="run-report-title">{report.title}</h3>
          <Tag tone={report.verdict === 'pass' ? 'ok' : 'err'}>{report.verdict}</Tag>
          <span className="hub-note">{report.date}</span>
        </div>
        <p>{report.summary}</p>
        <table className="hub-table">
          <tbody>
            {report.rows.map(({ field, value }) => (
              <tr key={field}>
                <th scope="row">{field}</th>
                <td>{value}</td>
              </tr>
            ))}
          </tbody>
        </table>
      </div>
    </Dialog>
  );
}
