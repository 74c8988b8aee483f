/** What came of trying to reach a provider, and what to do about it. */
export const connection = {
  nowUsed: 'Your conversations now use {{model}}.',
  stillOff: 'Switch {{service}} on to use its models in your conversations.',
  brokenKey:
    'This API key contains characters that no key has, such as quotation marks: copy the whole key again.',
  limitReached:
    '{{service}} allows you no more of this for now: choose another model, or see there when you may go on.',
  closedRegion:
    '{{service}} does not serve the region that your connection comes from: choose another provider.',
  keyUnreadable:
    'Your API key for {{service}} has characters that no key has, such as quotation marks: copy it again.',
  keyRefused: '{{service}} refused this API key: copy it again from your account there.',
  noAddress: '{{service}} has no address yet: enter it as the API Address.',
  noCredit: 'The API key is right, but your balance at {{service}} is used up: top it up there.',
  proxyFailed:
    'The proxy on the way to {{service}} does not let the request through: check your system’s proxy settings.',
  proxyScripted:
    'The proxy on the way to {{service}} is chosen by a script, which is not run here: name the proxy in the variable HTTPS_PROXY and start anew.',
  wrongClock:
    'The certificate of {{service}} does not count at this time: check the date and time of this computer.',
  intercepted:
    'Something else answers in the place of {{service}}: sign in to this network in your browser, or ask for the certificate of your company to be installed.',
  unknownModel:
    '{{service}} does not know the model {{model}}: check the API Address, or fetch the models and choose another.',
  noCatalogue:
    '{{service}} lists no models at this address: check the API Address, or add its models by hand.',
  tooManyRequests: '{{service}} is getting too many requests from you: wait a minute, then try again.',
  outOfOrder: '{{service}} is not working at the moment: try again in a few minutes.',
  requestRefused: '{{service}} refused the request: try another model.',
  noModelServer:
    'There is no model service at this address: check the API Address. It may lack its end, such as /v1.',
  timedOut: '{{service}} did not answer in time: check your network connection and the API Address.',
  brokeOff: 'The connection to {{service}} broke off: try again.',
  unreachable: '{{service}} cannot be reached: check your network connection and the API Address.',
  unreachableByProxy:
    '{{service}} cannot be reached: check your network connection and your system’s proxy settings.',
  offline: 'This computer is not connected to a network: connect it, then try again.',
  returnTaken:
    'Another program holds the port at which the sign-in to {{service}} comes back: quit it, then try again.',
  signInTimedOut: 'Nobody signed in to {{service}} in the browser for five minutes: try again.',
  signInOver: 'Your sign-in to {{service}} is no longer valid: disconnect, then connect again.',
  signInRefused: '{{service}} refused this: try again.',
}
