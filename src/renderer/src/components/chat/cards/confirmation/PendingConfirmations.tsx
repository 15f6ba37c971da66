import { BashConfirm } from './BashConfirm';
import { dismissCommand, dismissProject, usePendingConfirmations } from './pending-confirmations';
import { ProjectConfirmCard } from './ProjectConfirmCard';

/**
 * Pending confirmations of the agents of all conversations: dangerous commands first, then project changes. An unseen
 * one would time out as refused.
 */
export function PendingConfirmations() {
  const { commands, projects } = usePendingConfirmations();
  const respondToCommand = async (callId: string, approved: boolean, key: string) => {
    await window.api.sendAIBashConfirmResponse(callId, approved);
    dismissCommand((command) => command.key === key);
  };
  return (
    <>
      {commands.map(({ key, ...request }) => (
        <BashConfirm
          key={key}
          {...request}
          onRespond={(callId, approved) => respondToCommand(callId, approved, key)}
        />
      ))}
      {projects.map(({ key, ...request }) => (
        <ProjectConfirmCard key={key} {...request} onRespond={() => dismissProject(key)} />
      ))}
    </>
  );
}
