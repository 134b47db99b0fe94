/*
 * Lets the user add modules to an existing project and choose whether documents and skills are
 * synced along with them. What is on offer depends on the project's profile in the catalog. The
 * choices stay in this dialog until load hands them to the hub in one call.
 */
import { useAtomValue } from 'jotai';
import { Blocks } from 'lucide-react';
import { useState } from 'react';
import { say } from '../../shared/language';
import type { EnrichedProject } from '../../shared/projects/records';
import { Button, Dialog, Message, TickBox } from '../../ui';
import { useHub } from '../page/hubPage';
import { payloadAtom } from '../page/state';
import { useSubmit } from '../page/useSubmit';
import { ModuleChoices } from './ModuleChoices';
import { modulesOf } from './modulesOf';

/** Adds feature modules to a project that is there already. */
export function LoadModulesDialog({ project }: { project: EnrichedProject }) {
  const hub = useHub();
  const catalog = useAtomValue(payloadAtom)?.catalog;
  // Until the page has its catalog there are no modules to show, and the dialog opens without
  // module boxes.
  const modules = catalog ? modulesOf(catalog, project.target_profile) : {};
  // Serves as the starting selection and as the fixed boxes, so the selection can grow but not
  // lose what is loaded.
  const loaded = project.modules ?? [];
  const [chosen, setChosen] = useState(loaded);
  // A project without the flag counts as one that does not skip, so the box starts ticked.
  const [withDocuments, setWithDocuments] = useState(!project.skip_docs);
  const [withSkills, setWithSkills] = useState(!project.skip_skill);
  const { isBusy, error, submit } = useSubmit();
  // The boxes say what to include and the request says what to leave out, hence the negation: a
  // ticked documents box gives skip_docs false.
  const skip = { skip_docs: !withDocuments, skip_skill: !withSkills };
  // Sends the loaded modules together with the new ones, not just the difference.
  const load = () => submit(() => hub.projects.loadModules(project.id, chosen, skip));
  return (
    <Dialog
      id="moduleDialog"
      title={say('Load Feature Modules')}
      icon={<Blocks />}
      onClose={hub.closeDialog}
      footer={
        <>
          <Button onClick={hub.closeDialog}>{say('Cancel')}</Button>
          <Button look="primary" busy={isBusy} onClick={load}>
            {say('Load Selected Modules')}
          </Button>
        </>
      }
    >
      <div className="ui-form">
        <ModuleChoices
          id="loadModules"
          modules={modules}
          chosen={chosen}
          fixed={loaded}
          onChange={setChosen}
        />
        <TickBox id="loadModuleDocs" checked={withDocuments} onChange={setWithDocuments}>
          {say('Sync Documentation and AGENTS.md Navigation')}
        </TickBox>
        <TickBox id="loadModuleSkills" checked={withSkills} onChange={setWithSkills}>
          {say('Sync Skills')}
        </TickBox>
        {error && <Message tone="err">{error}</Message>}
      </div>
    </Dialog>
  );
}
