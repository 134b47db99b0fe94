/** What the agent is asked that finds out how a project is built. English, as agents read it best. */
export function identifyStackPrompt(projectId: string, backendUrl: string): string {
  // The sentences are joined with single spaces into one paragraph, so an entry may stop halfway,
  // as the one ending in "then" does, and the next must carry it on. JSON.stringify puts the id in
  // quotes and escapes quotes and line breaks inside it, so a"b arrives as "a\"b" and stays one
  // value. The backend address goes in as it is with /api/projects appended, so a trailing slash
  // would come out doubled.
  return [
    'Help identify and configure this existing Kest project.',
    `Project ID: ${JSON.stringify(projectId)}.`,
    'Inspect files in the current directory without executing project scripts.',
    'Explain the detected languages, frameworks, components, and supporting file paths.',
    'Preserve the selected execution target unless the user chooses another.',
    'Review proposed settings with the user; ask about ambiguous commands or targets.',
    `After the user agrees, read GET ${backendUrl}/api/projects for the current project and catalog, then`,
    `POST ${backendUrl}/api/projects with mode=configure, id, name, project_type, target_profile, lang,`,
    'stack_config (surface and optional frontend), modules, abi, exec_mode, build_cmd, host_artifact,',
    'target_bin_path, skip_docs and skip_skill.',
    'Preserve existing fields and injection preferences.',
    'Use supported catalog values; use custom with an accurate request description if no supported stack fits,',
    'or leave unknown if evidence is insufficient.',
    'Never invent a runnable command or artifact.',
    'Read back the saved settings and report remaining uncertainty.',
    'Do not install dependencies, build, run, deploy, edit source code or create starter files.',
    'Use the settings API only for approved configuration changes.',
  ].join(' ');
}
