/**
 * Supplies the words for signing in to the cloud account and for its connected state, in two
 * languages whose keys the compiler keeps equal.
 */
const en = {
  connectCloud: 'Connect Cloud',
  cloudTitle: 'Cloud Account',
  cloudEmailLabel: 'Email',
  cloudPasswordLabel: 'Password',
  signIn: 'Sign In',
  cloudSignInLoading: 'Signing in…',
  cloudSignInError: 'Sign-in failed. Check your email/password and server connection.',
  forgotPassword: 'Forgot password?',
  register: 'Register',
  cloudConnected: 'Cloud Connected',
  notSignedIn: 'Not signed in',
  signOut: 'Sign Out',
};

/**
 * The type is taken from the English object, so a key missing here, or one that exists only here,
 * is a compile error. The values of en are typed as plain strings, which is why other wording
 * fits.
 */
const zh: typeof en = {
  connectCloud: '连接云端',
  cloudTitle: '云端账户',
  cloudEmailLabel: '邮箱',
  cloudPasswordLabel: '密码',
  signIn: '登录',
  cloudSignInLoading: '登录中…',
  cloudSignInError: '登录失败，请检查邮箱/密码或服务器连接。',
  forgotPassword: '忘记密码？',
  register: '注册账号',
  cloudConnected: '已连接云端',
  notSignedIn: '未登录',
  signOut: '退出登录',
};

/** The cloud account's chip and its pop-over. */
export const CLOUD_ACCOUNT_TEXT = { en, zh };
