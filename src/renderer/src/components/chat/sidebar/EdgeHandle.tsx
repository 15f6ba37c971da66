interface EdgeHandleProps {
  label: string;
  onClick: () => void;
}

/** Shows itself at the edge while the pointer is on the sidebar; a click folds or unfolds it. */
export const EdgeHandle = ({ label, onClick }: EdgeHandleProps) => (
  <button
    type="button"
    tabIndex={-1} // the same as the button at the top
    className="list-edge"
    aria-label={label}
    data-tip={label}
    data-tip-side="right"
    onClick={onClick}
  />
);
